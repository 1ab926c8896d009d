/** Once what is being drawn now is on the screen. Answers what calls it off. */
export function afterNextFrame(act: () => void): () => void {
  // The first call comes right before that frame.
  let frame = requestAnimationFrame(() => {
    frame = requestAnimationFrame(act);
  });
  return () => cancelAnimationFrame(frame);
}
