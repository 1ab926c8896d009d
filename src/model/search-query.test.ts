import { expect, test } from 'vitest';
import { extractHandle, normalizeSearchQuery } from './search-query';

test.each([
  ['  ', ''],
  ['@@ anna ', 'anna'],
  ['localhost:8080/@Anna.K', 'Anna.K'],
  ['http://www.localhost:8080/@anna/?from=qr', 'anna'],
  ['http://localhost:8080/@anna/more', 'http://localhost:8080/@anna/more'],
  ['http://elsewhere.example/@anna', 'http://elsewhere.example/@anna'],
])('%j searches for %j', (text, query) => {
  expect(normalizeSearchQuery(text)).toBe(query);
});

test.each([
  [' @Anna.K ', 'Anna.K'],
  ['@an', null],
  ['@@anna', null],
  ['anna', null],
  ['localhost:8080/@a', 'a'],
])('the username in %j is %j', (text, handle) => {
  expect(extractHandle(text)).toBe(handle);
});
