/**
 * Builds a request path in which every value is exactly one segment or query value:
 * apiPath`/users/${id}`. An id that came from outside can never lead to another endpoint.
 */
export function apiPath(texts: TemplateStringsArray, ...values: (string | number | boolean)[]): string {
  return texts.reduce((path, text, index) => path + encodeSegment(values[index - 1]!) + text);
}

function encodeSegment(value: string | number | boolean): string {
  const text = String(value);
  // Dots have no encoded form: addresses resolve "." and ".." before the request is sent.
  if (text === '' || text === '.' || text === '..') throw new Error(`Not a path segment: "${text}"`);
  return encodeURIComponent(text);
}
