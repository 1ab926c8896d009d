/** Work in one go may take half a frame; then the page gets its turn. */
const WORK_SLICE_MS = 8;

/** Long work calls the answer between its steps, so that scrolling and typing go on beside it. */
export function startPacing(): () => Promise<void> {
  let sliceStart = performance.now();
  return async () => {
    if (performance.now() - sliceStart < WORK_SLICE_MS) return;
    await new Promise((resolve) => setTimeout(resolve, 0));
    sliceStart = performance.now();
  };
}
