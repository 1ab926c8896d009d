import { expect, test, vi } from 'vitest';
import { isHiddenSpacesRevealed, unlockHiddenSpaces } from './space-visibility';

test('revealed spaces that could not be hidden again later are hidden immediately', async () => {
  const asked: string[] = [];
  vi.stubGlobal('fetch', async (url: string) => {
    asked.push(new URL(url).pathname);
    return url.endsWith('/spaces') ? Response.json({}, { status: 500 }) : Response.json({ locked: true });
  });
  await expect(unlockHiddenSpaces('полярная звезда')).rejects.toThrow();
  vi.unstubAllGlobals();
  expect(asked).toEqual(['/spaces/visibility/unlock', '/spaces', '/spaces/visibility/lock']);
  expect(isHiddenSpacesRevealed()).toBe(false);
});
