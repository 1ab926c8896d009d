import { expect, test } from 'vitest';
import { apiPath } from './api-path';

test('a value is always a single segment, whatever it contains', () => {
  expect(apiPath`/users/${'../me?x=1#y'}/mail/${7}`).toBe('/users/..%2Fme%3Fx%3D1%23y/mail/7');
});

test.each(['', '.', '..'])('rejects %j', (value) => {
  expect(() => apiPath`/users/${value}`).toThrow();
});
