/**
 * Builds a request path in which every value is exactly one segment or query value: apiPath`/users/${id}`. An
 * untrusted id can never lead to another endpoint.
 */
export function apiPath(texts: TemplateStringsArray, ...values: (string | number | boolean)[]): string {
  let path = texts[0]!;
  for (const [index, value] of values.entries()) path += encodeSegment(value) + texts[index + 1]!;
  return path;
}

function encodeSegment(value: string | number | boolean): string {
  const text = String(value);
  // Dots cannot be encoded: URLs resolve "." and ".." before the request is sent.
  if (text === '' || text === '.' || text === '..') throw new Error(`Not a path segment: "${text}"`);
  return encodeURIComponent(text);
}
