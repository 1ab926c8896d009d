import { expect, test, vi } from 'vitest';
import { isHiddenSpacesRevealed, unlockHiddenSpaces } from './space-visibility';

test('revealed spaces are hidden again immediately if the device cannot load which ones they are', async () => {
  const requestedPaths: string[] = [];
  vi.stubGlobal('fetch', async (url: string) => {
    requestedPaths.push(new URL(url).pathname);
    return url.endsWith('/spaces') ? Response.json({}, { status: 500 }) : Response.json({ locked: true });
  });
  await expect(unlockHiddenSpaces('полярная звезда')).rejects.toThrow();
  vi.unstubAllGlobals();
  expect(requestedPaths).toEqual(['/spaces/visibility/unlock', '/spaces', '/spaces/visibility/lock']);
  expect(isHiddenSpacesRevealed()).toBe(false);
});
