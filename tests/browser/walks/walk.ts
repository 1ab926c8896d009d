import { setTimeout as sleep } from 'node:timers/promises';
import type { Browser } from '@playwright/test';
import { findFaults } from './check.ts';
import { Device, waitUntil } from './device.ts';
import { Random } from './random.ts';
import { STEPS } from './steps/index.ts';
import type { StepContext } from './steps/step.ts';
import { World } from './world.ts';

/** How long the unread counts may take to become correct. */
const UNREAD_TIMEOUT_MS = 8000;
/** A message that has been in view for this long must count as read. */
const VIEWING_MS = 1600;

/** Takes random steps that depend only on the seed, and stops when a check or a step fails. */
export async function walk(browser: Browser, url: string, { seed, steps }: { seed: number; steps: number }) {
  const random = new Random(seed);
  const stepLog: string[] = [];
  const world = new World(url);
  await world.create({ posts: random.pick([60, 300, 1500]) });
  const devices = await Promise.all([false, true].map((isPhone) => Device.open(browser, world, isPhone)));
  let faults: string[] = [];
  const check = async () => {
    stepLog.push('… waits');
    await sleep(VIEWING_MS);
    await waitUntil(async () => {
      faults = await findFaults(world, devices);
      return faults.length === 0;
    }, UNREAD_TIMEOUT_MS);
  };

  await check();
  for (let stepNumber = 1; stepNumber <= steps && faults.length === 0; stepNumber++) {
    const device = random.pick(devices);
    const log = (text: string) => stepLog.push(`${stepNumber}. ${device.name}: ${text}`);
    // Each step has its own generator: if a timeout cuts one short, the following ones stay the same.
    const stepRandom = new Random(random.between(0, 1e6));
    const context: StepContext = { world, device, devices, random: stepRandom, log };
    const possibleSteps = STEPS.filter((step) => step.isPossible?.(context) ?? true);
    const weightedSteps = possibleSteps.flatMap((step) => Array<typeof step>(step.weight).fill(step));
    const step = random.pick(weightedSteps);
    try {
      await step.run(context);
      for (const item of devices) await item.waitForRender();
    } catch (error) {
      faults = [`the step failed: ${error}`];
    }
    if (faults.length === 0 && random.next() < 0.3) await check();
  }
  if (faults.length > 0) return { stepLog, faults };
  await check();
  return { stepLog, faults };
}
