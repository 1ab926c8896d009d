/** Never calls the listener: videos survive a tab change, and a minimised call stays minimised. */
export function onReturnToApp(_listener: () => void): () => void {
  return () => {};
}
