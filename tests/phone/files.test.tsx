import { expect, jest, test } from '@jest/globals';
import { cleanup, render, screen, waitFor } from '@testing-library/react-native/pure';
import { requireNativeModule } from 'expo';
import { File, Paths } from 'expo-file-system';
import { PendingAttachmentPreview } from '@/features/media/pending-preview';
import { finalAttachmentPath, getFinalAttachmentPathIfCached } from '@/messaging/attachments/cache';
import {
  deleteStoredFile,
  downloadStoredFile,
  findStoredFile,
  getStoredFileUriSync,
  importFile,
  listStoredFiles,
  moveStoredFile,
  openStoredFile,
} from '@/platform/stored-files';
import { useAttachmentTransferStore, waitForTransfer } from '@/store/attachment-transfer-store';
import { isDeferrableTransferError } from '@/store/attachment-transfer-store/engine';

jest.mock('@/api/attachments-api', () => ({
  getStreamUpload: async () => null,
  createAttachmentSession: async () => ({ attachmentId: 'sent', uploadKind: 'SINGLE', singleUploadUrl: '' }),
  completeAttachment: async () => {},
}));
const mockUpload = jest.fn(async () => {});
jest.mock('@/messaging/attachments/transfer-requests', () => ({ uploadWhole: () => mockUpload() }));
const mockCompress = jest.fn(async (_uri: string) => null as string | null);
jest.mock('@/platform/video-compressor', () => ({ compressVideo: (uri: string) => mockCompress(uri) }));

const bytesOf = (...bytes: number[]) => Uint8Array.from(bytes);

test('files keep their names and content, whatever they are called', async () => {
  const names = ['attachments/a.parts/0', 'attachments/a-100% #1?.pdf', 'attachments/a-%41 б.txt'];
  for (const name of names) {
    const file = await openStoredFile(`${name}.new`);
    await file.write(0, bytesOf(1, 2, 3));
    await file.write(3, bytesOf(4));
    expect(await file.read(2, 10)).toEqual(bytesOf(3, 4));
    await file.close();
    await moveStoredFile(`${name}.new`, name);
    await importFile(getStoredFileUriSync(name)!, `copy/${name}`);
    expect(findStoredFile(`copy/${name}`)?.size).toBe(4);
  }
  const listAttachmentNames = () => listStoredFiles('attachments').map(({ name }) => name);
  expect(listAttachmentNames().sort()).toEqual([...names].sort());
  await deleteStoredFile('attachments/a.parts');
  expect(listAttachmentNames()).toHaveLength(2);
});

test('a received file is stored under a name whose URI all packages can read', () => {
  const getPathForName = (name: string) => finalAttachmentPath({ attachmentId: 'a', name });
  expect(getPathForName("Счёт [1]|a,b&c+d'e@f!g=h~i$j;k%20#?.pdf")).toBe(
    'attachments/a-Счёт _1__a_b_c_d_e_f_g_h_i_j_k_20__.pdf',
  );
  expect(getPathForName('हिन्दी 中文 (2).tar_x-1.gz')).toBe('attachments/a-हिन्दी 中文 (2).tar_x-1.gz');
});

test.each([false, true])(
  'a picked document is copied before it is sent, and then stored with the received files (compressed: %s)',
  async (isCompressed) => {
    const picked = new File('content://documents/1');
    const compressed = new File(Paths.cache, 'smaller.mp4');
    for (const file of [picked, compressed]) {
      if (!file.exists) file.create({ intermediates: true });
    }
    picked.write(bytesOf(1, 2, 3, 4));
    compressed.write(bytesOf(1));
    mockCompress.mockResolvedValue(isCompressed ? compressed.uri : null);
    const transferId = `upload-${isCompressed}`;
    const video = { name: 'Озеро, 1.mp4', mime: 'video/mp4', kind: 'video', conversationId: 'chat' } as const;
    mockUpload.mockImplementation(async () => picked.delete()); // its URI may become invalid at any time
    const store = useAttachmentTransferStore.getState();
    store.startUpload({ ...video, transferId, localUri: picked.uri, compressVideo: true });
    expect(await waitForTransfer(transferId)).toMatchObject({ status: 'completed' });
    const sentPath = finalAttachmentPath({ attachmentId: 'sent', name: video.name });
    await waitFor(() => expect(findStoredFile(sentPath)?.size).toBe(isCompressed ? 1 : 4));
    await waitFor(() => expect(listStoredFiles('uploads')).toEqual([]));
  },
);

test.each([
  ['is found as soon as its copy is complete', 'whole.jpg'],
  ['does not count as downloaded if its copy is cut short', 'cut-short.jpg'],
])('a sent file %s', async (_, name) => {
  const picked = new File(Paths.cache, name);
  picked.create();
  picked.write(bytesOf(1, 2, 3, 4));
  mockUpload.mockResolvedValue();
  const rest = Promise.withResolvers<Uint8Array>();
  const copy = jest.spyOn(File.prototype, 'copy').mockImplementationOnce(async (target) => {
    (target as File).write(bytesOf(1, 2));
    (target as File).write(await rest.promise);
  });
  const photo = { name, mime: 'image/jpeg', kind: 'image', conversationId: 'chat' } as const;
  const { startUpload } = useAttachmentTransferStore.getState();
  startUpload({ ...photo, transferId: name, localUri: picked.uri });
  await waitFor(() => expect(copy).toHaveBeenCalled());
  const sent = { attachmentId: 'sent', name, keyB64: '', size: 48, plainSize: 4 };
  const lookup = getFinalAttachmentPathIfCached(sent);
  expect(listStoredFiles('uploads')).toEqual([]); // nothing would delete them if the app ended now
  if (name === 'whole.jpg') rest.resolve(bytesOf(1, 2, 3, 4));
  else rest.reject(new Error('write failed: ENOSPC'));
  expect(Boolean(await lookup)).toBe(name === 'whole.jpg');
  expect(findStoredFile('attachments/sent.opening')).toBeNull();
});

test.each([
  { name: 'план.txt', mime: 'text/plain', kind: 'file' },
  { name: 'кружок.mp4', mime: 'video/mp4', kind: 'video_note' },
] as const)('a $kind that no longer exists when it is sent shows an error', async (file) => {
  const attachment = { ...file, localUri: `file:///${file.name}`, width: null, height: null };
  const store = useAttachmentTransferStore.getState();
  store.startUpload({ ...attachment, transferId: file.kind, conversationId: 'chat' });
  await waitForTransfer(file.kind);
  await render(
    <PendingAttachmentPreview attachment={attachment} transferId={file.kind} onRetry={() => {}} />,
  );
  expect(screen.getByText(/Файл недоступен/)).toBeTruthy();
  expect(screen.queryByRole('button')).toBeNull();
  await cleanup();
});

type Download = (url: string, file: File, ...options: unknown[]) => Promise<string | null>;
const { FileSystemDownloadTask: task } = requireNativeModule<{
  FileSystemDownloadTask: { prototype: { start: Download; resume: Download } };
}>('FileSystem');

test('resuming a download does not repeat the Range header that the package adds, and returns the HTTP status', async () => {
  const resume = jest.spyOn(task.prototype, 'resume').mockImplementation(async (_, { uri }) => uri);
  const options = { headers: { Range: 'bytes=3-', 'X-Part': '1' } };
  expect(await downloadStoredFile('https://files.example/1', 'rest', 3, options)).toBe(206);
  const [, , offset, { headers }] = resume.mock.lastCall as unknown as [string, File, string, typeof options];
  expect([offset, headers]).toEqual(['3', { 'X-Part': '1' }]);
  resume.mockRejectedValue(new Error('Unable to download a file: HTTP 503'));
  expect(await downloadStoredFile('https://files.example/1', 'rest', 3)).toBe(503);
});

test('a download is postponed after a network error, but not if the device is full, and can be aborted', async () => {
  const start = jest.spyOn(task.prototype, 'start');
  start.mockRejectedValue(new Error('Unable to download a file: unexpected end of stream'));
  const failure = await downloadStoredFile('https://files.example/1', 'new', 0).catch((error) => error);
  expect(isDeferrableTransferError(failure)).toBe(true);
  start.mockRejectedValue(new Error('Unable to download a file: write failed: ENOSPC'));
  const diskFullError = await downloadStoredFile('https://files.example/1', 'new', 0).catch((error) => error);
  expect(isDeferrableTransferError(diskFullError)).toBe(false);

  start.mockReturnValue(new Promise(() => {})); // the package never settles it
  const stop = new AbortController();
  const download = downloadStoredFile('https://files.example/1', 'new', 0, { signal: stop.signal });
  stop.abort();
  await expect(download).rejects.toThrow('stopped');
});
