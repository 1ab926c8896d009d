import { beforeEach, expect, test, vi } from 'vitest';
import {
  clearDownloadsFolderUri,
  getDownloadsFolderUri,
  setDownloadsFolderUri,
} from '@/session/secure-vault';
import { saveFileToDeviceGallery, saveFileToDeviceStorage } from './save-file';

const addToGallery = vi.fn();
vi.mock('@/platform/gallery', () => ({
  isGalleryAvailable: () => true,
  ensureGalleryPermission: async () => true,
  addToGallery: (...args: unknown[]) => addToGallery(...args),
}));

/** The device's shared storage, as far as the user has granted access. */
const device = {
  hasDownloadsModule: false,
  granted: 'content://tree/primary:Download' as string | null,
  folders: [] as string[],
  files: [] as string[],
  promptCount: 0,
  /** Number of writes that will fail. */
  failingWrites: 0,
};
vi.mock('@/platform/downloads', () => ({
  saveToDownloads: async (_uri: string, { name }: { name: string }, folder: string) => {
    if (!device.hasDownloadsModule) throw new Error('no module');
    device.files.push(`${folder}/${name}`);
  },
  requestFolderAccess: async () => {
    device.promptCount += 1;
    return device.granted;
  },
  listGrantedFolder: async () => device.folders,
  createSubfolder: async (parent: string, name: string) => {
    const folder = `${parent}%2F${name}`;
    device.folders.push(folder);
    return folder;
  },
  copyIntoGrantedFolder: async (_uri: string, folder: string, name: string) => {
    if (!device.folders.includes(folder) || device.failingWrites-- > 0) throw new Error('refused');
    device.files.push(`${folder} ${name}`);
  },
}));

const FOLDER = 'content://tree/primary:Download%2FKestrup';
const PDF = { name: 'a.pdf', mime: 'application/pdf' };

beforeEach(async () => {
  vi.useRealTimers();
  addToGallery.mockReset().mockResolvedValue(undefined);
  const granted = 'content://tree/primary:Download';
  Object.assign(device, {
    hasDownloadsModule: false,
    folders: [],
    files: [],
    promptCount: 0,
    failingWrites: 0,
    granted,
  });
  await setDownloadsFolderUri(FOLDER);
});

test('an image whose URI the gallery rejects is added by its path', async () => {
  addToGallery.mockImplementation(async (uri: string) => {
    if (uri.includes('%')) throw new Error('no such file');
  });
  expect(await saveFileToDeviceGallery('file:///a%20b.jpg', PDF)).toBe(true);
  expect(addToGallery.mock.lastCall).toEqual(['/a b.jpg', 'Kestrup']);
});

test('adding to the gallery is tried three times', async () => {
  vi.useFakeTimers();
  addToGallery.mockRejectedValue(new Error('busy'));
  const saved = saveFileToDeviceGallery('content://1', PDF);
  await vi.advanceTimersByTimeAsync(3 * 350);
  expect(await saved).toBe(false);
  expect(addToGallery).toHaveBeenCalledTimes(3);
});

test.each([
  ['../../other/evil.sh', '.._.._other_evil.sh'],
  ['..', 'file'],
  ['archive.tar.gz', 'archive.tar.gz'],
  ['C:\\boot\n.ini', 'C__boot_.ini'],
  [`${'ы'.repeat(200)}.pdf`, `${'ы'.repeat(125)}.pdf`],
])('a received file named %j is saved as %j', async (name, saved) => {
  device.hasDownloadsModule = true;
  expect(await saveFileToDeviceStorage('file:///1', { name, mime: 'application/gzip' })).toBe(true);
  expect(device.files).toEqual([`Kestrup/${saved}`]);
});

test('downloaded images are also added to the gallery, documents are not', async () => {
  device.hasDownloadsModule = true;
  await saveFileToDeviceStorage('file:///1', PDF);
  expect(addToGallery).not.toHaveBeenCalled();
  addToGallery.mockRejectedValue(new Error('full'));
  expect(await saveFileToDeviceStorage('file:///1', { name: 'a.png', mime: 'image/png' })).toBe(true);
  expect(addToGallery).toHaveBeenCalledOnce();
});

test('if the chosen folder was deleted, the user is asked for another one, which is then reused', async () => {
  expect(await saveFileToDeviceStorage('file:///1', PDF)).toBe(true);
  expect(await saveFileToDeviceStorage('file:///2', PDF)).toBe(true);
  expect(device).toMatchObject({
    promptCount: 1,
    folders: [FOLDER],
    files: [`${FOLDER} a.pdf`, `${FOLDER} a.pdf`],
  });
});

test.each([
  [1, true],
  [2, false],
])(
  'after a failed write, the user is asked for a folder once more (%d failed writes, file saved: %s)',
  async (failingWrites, isSaved) => {
    await clearDownloadsFolderUri();
    device.failingWrites = failingWrites;
    expect(await saveFileToDeviceStorage('file:///1', PDF)).toBe(isSaved);
    expect(device.promptCount).toBe(2);
    expect(await getDownloadsFolderUri()).toBe(isSaved ? FOLDER : null);
  },
);

test('without access to a folder, nothing is saved or remembered', async () => {
  device.granted = null;
  expect(await saveFileToDeviceStorage('file:///1', PDF)).toBe(false);
  expect(await getDownloadsFolderUri()).toBe(null);
});
