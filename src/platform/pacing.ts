import { letDraw } from './let-draw';

/** Work in one go may take half a frame; then the page gets its turn. */
const WORK_SLICE_MS = 8;

/** The answer is called between the steps of long work, such as sealing a key to many devices. */
export function startPacing(): () => Promise<void> {
  let sliceStart = performance.now();
  return async () => {
    if (performance.now() - sliceStart < WORK_SLICE_MS) return;
    await letDraw(0);
    sliceStart = performance.now();
  };
}
