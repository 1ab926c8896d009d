import { expect } from '@playwright/test';
import { test } from './test.ts';
import { walk } from './walks/walk.ts';

/**
 * Each walk takes random steps through the app, and compares the messages that were in view with those that
 * count as read. KESTRUP_WALKS=200 KESTRUP_STEPS=40 KESTRUP_SEED=1000 runs 200 walks of 40 steps, with seeds
 * from 1000 on. A failed walk can be repeated with its seed.
 */
const { KESTRUP_WALKS = 3, KESTRUP_STEPS = 8, KESTRUP_SEED = 801 } = process.env;

test.use({ actionTimeout: 15_000 });

for (let index = 0; index < Number(KESTRUP_WALKS); index++) {
  const seed = Number(KESTRUP_SEED) + index;
  test(`only messages that were seen count as read, on a random walk with seed ${seed}`, async ({
    browser,
    baseURL,
  }) => {
    test.setTimeout(60_000 + 10_000 * Number(KESTRUP_STEPS));
    const { stepLog, faults } = await walk(browser, baseURL!, { seed, steps: Number(KESTRUP_STEPS) });
    expect(faults, ['Steps taken:', ...stepLog].join('\n')).toEqual([]);
  });
}
