import { expect, test, vi } from 'vitest';

test('a phone build configured as in the README never refers to localhost', async () => {
  vi.stubEnv('EXPO_PUBLIC_API_URL', 'https://api.example.com');
  vi.stubEnv('EXPO_PUBLIC_SHORT_LINK_SITE', 'https://example.com');
  const { settings } = await import('./settings');
  expect(JSON.stringify(settings)).not.toContain('localhost');
});

test('an incomplete list of labels for the legacy text format is an error', async () => {
  vi.stubEnv('EXPO_PUBLIC_STUB_KIND_LABELS', 'group,topic');
  vi.resetModules();
  await expect(import('./settings')).rejects.toThrow('must list 6 labels');
});
