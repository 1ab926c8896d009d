/** Returns null for a missing text and for invalid JSON: what cannot be parsed counts as absent. */
export function parseJson(text: string | null | undefined): unknown {
  if (!text) return null;
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
}
