import { expect, test, vi } from 'vitest';

const SAFARI = 'Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7) Version/26.0 Safari/605.1.15';

test.each([
  ['Edge на Windows', 'Mozilla/5.0 (Windows NT 10.0) Chrome/143.0.0.0 Safari/537.36 Edg/143.0.0.0', 0],
  ['Safari на macOS', SAFARI, 0],
  ['Safari на iOS', SAFARI, 5],
  ['Firefox', 'Mozilla/5.0 Firefox/146.0', 0],
])('a browser is listed as "%s"', async (name, userAgent, maxTouchPoints) => {
  vi.stubGlobal('navigator', { userAgent, maxTouchPoints });
  vi.resetModules();
  expect((await import('./device-info.web')).deviceModel).toBe(name);
});
