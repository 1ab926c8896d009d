import { setTimeout as sleep } from 'node:timers/promises';
import type { Browser } from '@playwright/test';
import { findFaults } from './check.ts';
import { Device, until } from './device.ts';
import { Random } from './random.ts';
import { STEPS } from './steps/index.ts';
import type { Moment } from './steps/step.ts';
import { World } from './world.ts';

/** How long the unread counts may take to settle. */
const REST_MS = 8000;
/** Longer than a visible message needs to count for certain. */
const LOOK_MS = 1600;

/** Takes the steps that the seed determines. Returns what was done, and what was wrong in the end. */
export async function walk(browser: Browser, url: string, { seed, steps }: { seed: number; steps: number }) {
  const chance = new Random(seed);
  const way: string[] = [];
  const world = new World(url);
  await world.build({ posts: chance.pick([60, 300, 1500]) });
  const devices = await Promise.all([false, true].map((isPhone) => Device.open(browser, world, isPhone)));
  let faults: string[] = [];
  const check = async () => {
    way.push('… rests');
    await sleep(LOOK_MS);
    await until(async () => {
      faults = await findFaults(world, devices);
      return faults.length === 0;
    }, REST_MS);
  };

  await check();
  for (let count = 1; count <= steps && faults.length === 0; count++) {
    const device = chance.pick(devices);
    const tell = (words: string) => way.push(`${count}. ${device.name}: ${words}`);
    // Each step has a separate generator, so that one that is cut short by a timeout changes none of the next
    // ones.
    const ownChance = new Random(chance.between(0, 1e6));
    const moment: Moment = { world, device, devices, chance: ownChance, tell };
    const possible = STEPS.filter((step) => step.isPossible?.(moment) ?? true);
    const step = chance.pick(possible.flatMap((one) => Array<typeof one>(one.weight).fill(one)));
    try {
      await step.take(moment);
      for (const one of devices) await one.blink();
    } catch (error) {
      faults = [`the step failed: ${error}`];
    }
    if (faults.length === 0 && chance.next() < 0.3) await check();
  }
  if (faults.length > 0) return { way, faults };
  await check();
  return { way, faults };
}
