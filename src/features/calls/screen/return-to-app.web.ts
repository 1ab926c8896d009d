/** Every change of the browser's tab would be one. Its pictures do not suffer from that, and a small call stays small. */
export function onReturnToApp(_listener: () => void): () => void {
  return () => {};
}
