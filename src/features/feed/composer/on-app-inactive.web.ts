/** Never calls the listener: a user who looks at another tab comes back to what they were writing. */
export function onAppInactive(_listener: () => void): () => void {
  return () => {};
}
