import { expect, test, vi } from 'vitest';

test('a phone build configured as in the README never refers to localhost', async () => {
  vi.stubEnv('EXPO_PUBLIC_API_URL', 'https://api.example.com');
  vi.stubEnv('EXPO_PUBLIC_SHORT_LINK_SITE', 'https://example.com');
  const { settings } = await import('./settings');
  expect(JSON.stringify(settings)).not.toContain('localhost');
});
