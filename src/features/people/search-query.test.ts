import { expect, test } from 'vitest';
import { normalizeSearchQuery } from './search-query';

test.each([
  ['  ', ''],
  ['@@ anna ', 'anna'],
  ['localhost:8080/@Anna.K', 'Anna.K'],
  ['http://www.localhost:8080/@anna/?from=qr', 'anna'],
  ['http://localhost:8080/@anna/more', 'http://localhost:8080/@anna/more'],
  ['http://elsewhere.example/@anna', 'http://elsewhere.example/@anna'],
])('%j looks for %j', (text, query) => {
  expect(normalizeSearchQuery(text)).toBe(query);
});
