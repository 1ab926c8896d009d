/**
 * Builds a request path in which every value is exactly one segment or query value: apiPath`/users/${id}`. An
 * untrusted id can never lead to another endpoint.
 */
export function apiPath(texts: TemplateStringsArray, ...values: (string | number | boolean)[]): string {
  return texts.reduce((path, text, index) => path + encodeSegment(values[index - 1]!) + text);
}

function encodeSegment(value: string | number | boolean): string {
  const text = String(value);
  // Dots cannot be encoded: URLs resolve "." and ".." before the request is sent.
  if (text === '' || text === '.' || text === '..') throw new Error(`Not a path segment: "${text}"`);
  return encodeURIComponent(text);
}
