/** Runs `callback` once the current changes are visible on the screen. Returns a function that cancels it. */
export function afterNextFrame(callback: () => void): () => void {
  // The first callback runs right before that frame.
  let frame = requestAnimationFrame(() => {
    frame = requestAnimationFrame(callback);
  });
  return () => cancelAnimationFrame(frame);
}
