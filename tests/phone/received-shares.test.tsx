import { beforeEach, expect, jest, test } from '@jest/globals';
import type { ResolvedSharePayload } from 'expo-sharing';
import { Linking } from 'react-native';
import { cachePath, fileExists, readText, writeText } from '@/platform/files';
import { receivedShares } from '@/platform/received-shares';
import { shareFile } from '@/platform/share-file';
import { systemCamera } from '@/platform/system-camera';

/** Behaves like the package: keeps the last share, and copies of its files until it is cleared. */
const sharing: { shares: Partial<ResolvedSharePayload>[] } = { shares: [] };
const mockSharing = {
  getSharedPayloads: () => sharing.shares,
  getResolvedSharedPayloadsAsync: async () => {
    if (sharing.shares.some(({ shareType }) => shareType === 'url')) throw new Error('no network');
    return sharing.shares;
  },
  clearSharedPayloads: () => {
    sharing.shares = [];
  },
  isAvailableAsync: async () => true,
  shareAsync: jest.fn(async (_uri: string) => {}),
};
jest.mock(
  'expo-sharing',
  () => new Proxy({}, { get: (_, name) => mockSharing[name as 'getSharedPayloads'] }),
);

const mockPicked = ['1.jpg', '2.jpg'].map((fileName) => ({ uri: `file:///${fileName}`, fileName }));
jest.mock('expo-image-picker', () => ({ getPendingResultAsync: async () => ({ assets: mockPicked }) }));

const getCopyPath = (name: string) => cachePath(`expo-sharing-${name}`);
const createSharedPhoto = (value: string, name: string) => ({
  value,
  shareType: 'image' as const,
  mimeType: 'image/png',
  contentUri: getCopyPath(name).replace('file:///', 'file:/'),
  originalName: name,
});

beforeEach(async () => {
  await Promise.all(['a.png', 'own.png'].map((name) => writeText(getCopyPath(name), name)));
});

test('a shared link is received once, even offline', async () => {
  sharing.shares = [{ value: 'https://example.com', shareType: 'url' }];
  expect(await receivedShares.getInitialSharedMedia()).toEqual([]);
  expect(await receivedShares.getInitialSharedText()).toBe('https://example.com');
  expect(await receivedShares.getInitialSharedText()).toBeNull();
});

test("received files are kept after the package has deleted its copies; unreadable files and the app's own data are skipped", async () => {
  const onShareMedia = jest.fn();
  receivedShares.addListener('onShareMedia', onShareMedia);
  sharing.shares = [
    createSharedPhoto('content://photos/1', 'a.png'),
    createSharedPhoto('content://photos/2', 'unreadable.png'),
    createSharedPhoto('content://app.kestrup.SharingFileProvider/kestrup.db', 'own.png'),
    createSharedPhoto('file:///data/data/app.kestrup/files/kestrup.db', 'own.png'),
  ];
  const [, onUrl] = jest.mocked(Linking.addEventListener).mock.calls.at(-1)!;
  await onUrl({ url: 'kestrup://chats/1' });
  expect(onShareMedia).not.toHaveBeenCalled();
  await onUrl({ url: 'kestrup://expo-sharing' });
  const [[{ items }]] = onShareMedia.mock.calls as [[{ items: { uri: string; name: string }[] }]];
  expect(items).toMatchObject([{ name: 'a.png', mimeType: 'image/png' }]);
  expect(fileExists(getCopyPath('a.png'))).toBe(false);
  expect(await readText(items[0]!.uri)).toBe('a.png');
  expect(await receivedShares.getInitialSharedMedia()).toEqual([]);
});

test('all photos that were picked while the app was killed are recovered', async () => {
  expect((await systemCamera!.consumeLostFiles()).map(({ name }) => name)).toEqual(['1.jpg', '2.jpg']);
});

test.each([
  ['Договор.pdf', 'Договор.pdf'],
  [`${'я'.repeat(300)}.pdf`, `${'я'.repeat(76)}.pdf`],
  ['..', 'file'],
  ['../../kestrup.db', '_.._kestrup.db'],
])('a file named "%s" is shared as "%s"', async (name, sharedName) => {
  const path = cachePath('00000000-0000-4000-8000-000000000000-a.pdf');
  await writeText(path, 'Текст');
  await shareFile(path, name, 'application/pdf');
  const uri = mockSharing.shareAsync.mock.lastCall![0];
  expect(decodeURIComponent(uri.split('/').at(-1)!)).toBe(sharedName);
  expect(await readText(uri)).toBe('Текст');
});
