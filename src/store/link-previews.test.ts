import { beforeEach, expect, test, vi } from 'vitest';
import { signInNewUser } from '@/storage/test-fixtures';
import { getLinkPreview, getStoredLinkPreview, linkPreviewFailed } from './link-previews';

const requestedLinks: string[] = [];
let respond: (link: string) => Promise<object>;
vi.mock('@/session/api-client', async (original) => ({
  ...(await original<typeof import('@/session/api-client')>()),
  apiClient: {
    get(path: string) {
      const link = decodeURIComponent(path.split('url=')[1]!);
      requestedLinks.push(link);
      return respond(link);
    },
  },
}));

beforeEach(() => {
  vi.useFakeTimers();
  requestedLinks.length = 0;
  respond = async (link) => ({ title: link });
  signInNewUser();
});

test('a page is requested once, and still known after a restart, but not to the next user', async () => {
  const previews = await Promise.all([getLinkPreview('https://a'), getLinkPreview('https://a')]);
  expect(previews).toEqual([{ title: 'https://a' }, { title: 'https://a' }]);
  expect(requestedLinks).toEqual(['https://a']);
  expect(await getStoredLinkPreview('https://a')).toEqual({ title: 'https://a' });
  signInNewUser();
  expect(await getStoredLinkPreview('https://a')).toBeUndefined();
});

test('at most three pages are requested at the same time', async () => {
  const responders: (() => void)[] = [];
  respond = () => new Promise((resolve) => responders.push(() => resolve({ title: 'да' })));
  const all = ['1', '2', '3', '4'].map(getLinkPreview);
  await vi.advanceTimersByTimeAsync(0);
  expect(requestedLinks).toEqual(['1', '2', '3']);
  responders[1]!();
  await vi.advanceTimersByTimeAsync(0);
  expect(requestedLinks).toEqual(['1', '2', '3', '4']);
  for (const respond of responders) respond();
  await Promise.all(all);
});

test('an unreachable page is retried once, then not again for 30 seconds', async () => {
  respond = () => Promise.reject(new Error('offline'));
  const request = getLinkPreview('https://a').catch((error) => error.message);
  await vi.advanceTimersByTimeAsync(1500);
  expect(await request).toBe('offline');
  expect(requestedLinks).toHaveLength(2);
  await expect(getLinkPreview('https://a')).rejects.toThrow('failed earlier');
  await vi.advanceTimersByTimeAsync(30_000);
  expect(linkPreviewFailed('https://a')).toBe(false);
});
