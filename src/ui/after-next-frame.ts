/** Runs `act` once the current changes are visible on the screen. Returns a function that cancels it. */
export function afterNextFrame(act: () => void): () => void {
  // The first callback runs right before that frame.
  let frame = requestAnimationFrame(() => {
    frame = requestAnimationFrame(act);
  });
  return () => cancelAnimationFrame(frame);
}
