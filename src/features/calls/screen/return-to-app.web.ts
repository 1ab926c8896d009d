/** Never called: a browser's videos survive a change of tabs, and a minimised call stays minimised. */
export function onReturnToApp(_listener: () => void): () => void {
  return () => {};
}
