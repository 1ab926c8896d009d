import type { Page } from '@playwright/test';

interface Point {
  x: number;
  y: number;
}

/**
 * Simulates a finger with real touch events. Unlike a mouse wheel, they only scroll if nothing on the page
 * prevents it.
 */
export async function createFinger(page: Page) {
  const cdpSession = await page.context().newCDPSession(page);
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', touchPoints: Point[]) =>
    cdpSession.send('Input.dispatchTouchEvent', { type, touchPoints });

  /** The content keeps scrolling afterwards, unless the finger rests for `restMs` before it is lifted. */
  async function swipe(from: Point, to: Point, { steps = 20, stepMs = 12, restMs = 0 } = {}) {
    await touch('touchStart', [from]);
    for (let step = 1; step <= steps; step++) {
      const progress = step / steps;
      await touch('touchMove', [
        { x: from.x + (to.x - from.x) * progress, y: from.y + (to.y - from.y) * progress },
      ]);
      await page.waitForTimeout(stepMs);
    }
    if (restMs > 0) {
      await page.waitForTimeout(restMs);
      await touch('touchMove', [to]);
    }
    await touch('touchEnd', []);
  }

  /** Holds the finger down for this many milliseconds, or until the promise resolves. */
  async function hold(point: Point, duration: number | Promise<void> = 700) {
    await touch('touchStart', [point]);
    await (typeof duration === 'number' ? page.waitForTimeout(duration) : duration);
    await touch('touchEnd', []);
  }

  return { swipe, hold };
}
