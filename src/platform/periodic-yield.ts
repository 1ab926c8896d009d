import { yieldToRender } from './yield-to-render';

/** Continuous work may take half a frame. Then the page gets time to render. */
const WORK_SLICE_MS = 8;

/** Returns a function to call between the steps of long work, such as encrypting a key for many devices. */
export function createPeriodicYield(): () => Promise<void> {
  let sliceStart = performance.now();
  return async () => {
    if (performance.now() - sliceStart < WORK_SLICE_MS) return;
    await yieldToRender(0);
    sliceStart = performance.now();
  };
}
