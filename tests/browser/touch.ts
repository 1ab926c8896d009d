import type { Page } from '@playwright/test';

interface Point {
  x: number;
  y: number;
}

/** A finger as the browser gets it from the screen: unlike a mouse, it has to be let through to scroll. */
export async function finger(page: Page) {
  const session = await page.context().newCDPSession(page);
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', touchPoints: Point[]) =>
    session.send('Input.dispatchTouchEvent', { type, touchPoints });

  /** What it moves goes on by itself, unless it rests before it is lifted. */
  async function swipe(from: Point, to: Point, { steps = 20, stepMs = 12, restMs = 0 } = {}) {
    await touch('touchStart', [from]);
    for (let step = 1; step <= steps; step++) {
      const part = step / steps;
      await touch('touchMove', [{ x: from.x + (to.x - from.x) * part, y: from.y + (to.y - from.y) * part }]);
      await page.waitForTimeout(stepMs);
    }
    if (restMs > 0) {
      await page.waitForTimeout(restMs);
      await touch('touchMove', [to]);
    }
    await touch('touchEnd', []);
  }

  /** For so many milliseconds, or until something has come. */
  async function hold(point: Point, time: number | Promise<void> = 700) {
    await touch('touchStart', [point]);
    await (typeof time === 'number' ? page.waitForTimeout(time) : time);
    await touch('touchEnd', []);
  }

  return { swipe, hold };
}
