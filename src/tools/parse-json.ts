/** Null for a missing text and for what is no JSON: what cannot be read counts as absent. */
export function parseJson(text: string | null | undefined): unknown {
  if (!text) return null;
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
}
