/** Who looks into another tab comes back to what he was writing. */
export function onAppLeft(_listener: () => void): () => void {
  return () => {};
}
