import { beforeEach, expect, test, vi } from 'vitest';
import type { VideoFrame } from '@/platform/video-frame-types';
import { useMediaToastStore } from '@/store/media-toast-store';
import { pickFile, pickFileOfAnyKind, pickImageOrVideo, stagePastedFiles } from './pick-files';
import { prepareForSend } from './prepare';
import { compressImageForSend, makeMediaThumb, makeVideoThumbs } from './previews';
import { addStagedFiles, type StagedAttachment } from './staged-files';

const encodeImage = vi.fn();
vi.mock('@/platform/image-processing', () => ({
  encodeImage: (...args: unknown[]) => encodeImage(...args),
  getImageSize: async (uri: string) => {
    if (uri.includes('heic')) throw new Error('not an image');
    return { width: 40, height: 30 };
  },
  encodeImageAsBase64: async (_uri: string, { width }: { width: number }) => `${width} px`,
}));
const takeVideoFrame = vi.fn<() => Promise<VideoFrame | null>>();
vi.mock('@/platform/video-frame', () => ({ takeVideoFrame: () => takeVideoFrame() }));
const pickFiles = vi.fn();
vi.mock('@/platform/pickers', () => ({
  pickDocuments: () => pickFiles(),
  pickImagesAndVideos: () => pickFiles(),
}));
vi.mock('../audio-tags', () => ({ readTagsForSend: async () => ({ audioTitle: 'Мост' }) }));

const frame: VideoFrame = { jpegB64: 'AA', width: 400, height: 300, durationSeconds: 5, hasSound: true };

beforeEach(() => {
  encodeImage.mockReset().mockResolvedValue({ uri: 'blob:small', width: 10, height: 10 });
  takeVideoFrame.mockReset().mockResolvedValue(frame);
});

test.each([
  [4000, 3000, { width: 1280 }],
  [3000, 4000, { height: 1280 }],
  [1280, 720, {}],
  [null, null, {}],
])('only photos larger than 1280 pixels are resized: %j × %j to %j', async (width, height, size) => {
  const photo = { uri: 'blob:photo', mime: 'image/png', width, height };
  expect(await compressImageForSend(photo)).toMatchObject({ uri: 'blob:small', mime: 'image/jpeg' });
  expect(encodeImage).toHaveBeenCalledWith('blob:photo', { ...size, quality: 0.75 });
});

test('GIFs and undecodable images are sent unchanged', async () => {
  const gif = { uri: 'file:///a.GIF?x', mime: 'image/png', width: null, height: null };
  expect(await compressImageForSend(gif)).toEqual({ ...gif, mime: 'image/gif' });
  expect(encodeImage).not.toHaveBeenCalled();
  encodeImage.mockRejectedValue(new Error('not an image'));
  const broken = { ...gif, uri: 'blob:photo' };
  expect(await compressImageForSend(broken)).toEqual(broken);
});

const PREVIEWS = { thumb: '16 px', poster: '200 px' };
test.each<[Partial<VideoFrame>, object]>([
  [
    { durationSeconds: 15, hasSound: false },
    { ...PREVIEWS, durationSeconds: 15, gif: true },
  ],
  [
    { durationSeconds: 15.4, hasSound: false },
    { ...PREVIEWS, durationSeconds: 15 },
  ],
  [{ hasSound: null }, { ...PREVIEWS, durationSeconds: 5 }],
  [{ durationSeconds: 0, hasSound: false }, PREVIEWS],
])(
  'only silent videos of up to 15 seconds are sent as GIFs: one with %j is sent with %j',
  async (video, extras) => {
    takeVideoFrame.mockResolvedValue({ ...frame, ...video });
    expect(await makeVideoThumbs('blob:video')).toEqual(extras);
  },
);

test('a video without a frame is sent without previews', async () => {
  takeVideoFrame.mockResolvedValueOnce(null).mockRejectedValueOnce(new Error('video frame timed out'));
  expect(await makeVideoThumbs('blob:video')).toEqual({});
  expect(await makeMediaThumb({ uri: 'blob:video', kind: 'video' })).toBe(null);
});

const staged = (file: Partial<StagedAttachment>): StagedAttachment => ({
  uri: 'blob:1',
  mime: 'application/octet-stream',
  name: 'a',
  kind: 'file',
  ...file,
});

test('files are prepared according to their kind, and keep their order', async () => {
  const files = await prepareForSend([
    staged({ kind: 'image', mime: 'image/png', name: 'a.png' }),
    staged({ kind: 'video', mime: 'video/mp4' }),
    staged({ mime: 'video/mp4' }),
    staged({ kind: 'audio' }),
    staged({ mime: 'image/png' }),
  ]);
  expect(files).toMatchObject([
    { localUri: 'blob:small', mime: 'image/jpeg', name: 'a.png', thumb: '16 px', width: 10 },
    { compress: true, poster: '200 px' },
    { poster: '200 px' },
    { audioTitle: 'Мост' },
    { localUri: 'blob:1', mime: 'image/png' },
  ]);
  expect(files[2]).not.toHaveProperty('compress');
  expect(files[4]).not.toHaveProperty('thumb');
});

test('documents stay documents, but songs are recognised by their names', async () => {
  pickFiles.mockResolvedValue([
    { uri: 'blob:1', name: 'Мост.MP3', mime: 'application/octet-stream' },
    { uri: 'blob:2', name: 'a.png', mime: 'image/png' },
    { uri: 'blob:3' },
  ]);
  expect(await pickFile()).toEqual([
    { uri: 'blob:1', name: 'Мост.MP3', mime: 'application/octet-stream', kind: 'audio' },
    { uri: 'blob:2', name: 'a.png', mime: 'image/png', kind: 'file' },
    { uri: 'blob:3', name: 'file', mime: 'application/octet-stream', kind: 'file' },
  ]);
  const dropped = [new File([], 'Мост.flac'), new File([], 'Мост.ogg', { type: 'video/ogg' })];
  expect(await stagePastedFiles(dropped)).toMatchObject([{ kind: 'audio' }, { kind: 'video' }]);
});

test('documents and songs chosen in the photo picker are sent as such', async () => {
  pickFiles.mockResolvedValue([
    { uri: 'blob:1', mime: 'text/plain', name: 'план.txt', width: 0, height: 0 },
    { uri: 'blob:2', mime: '', name: 'книга.fb2', width: 0, height: 0 },
    { uri: 'blob:3', mime: 'audio/mpeg', name: 'Мост.mp3', width: 0, height: 0 },
  ]);
  expect(await pickImageOrVideo()).toEqual([
    { uri: 'blob:1', mime: 'text/plain', name: 'план.txt', kind: 'file' },
    { uri: 'blob:2', mime: 'application/octet-stream', name: 'книга.fb2', kind: 'file' },
    { uri: 'blob:3', mime: 'audio/mpeg', name: 'Мост.mp3', kind: 'audio' },
  ]);
});

test('a photo that cannot be decoded is sent as a file that recipients can save', async () => {
  const photos = [
    { uri: 'blob:1', mime: 'image/jpeg', name: 'a.jpg', width: 40, height: 30 },
    { uri: 'blob:heic', mime: 'image/heic', name: 'b.heic', width: 0, height: 0 },
  ];
  const kinds = [{ kind: 'image', width: 40 }, { kind: 'file' }];
  pickFiles.mockResolvedValue(photos);
  expect(await pickImageOrVideo()).toMatchObject(kinds);
  expect(await pickFileOfAnyKind()).toMatchObject(kinds);
});

test.each([
  ['a message', 8, 2, 0, 10, null],
  ['a message', 8, 25, 0, 10, 'Не больше 10 файлов'],
  ['an edited album of nine', 0, 3, 9, 1, 'Не больше 10 файлов'],
  ['an older album of twelve', 0, 1, 12, 0, 'Не больше 10 файлов'],
])(
  '%s: %d staged and %d added files, with %d already sent, leave %d staged (toast: %s)',
  (_, stagedCount, addedCount, sentCount, expectedCount, message) => {
    useMediaToastStore.getState().hide();
    const files = Array.from({ length: stagedCount + addedCount }, (_, index) =>
      staged({ uri: `blob:${index}` }),
    );
    const all = addStagedFiles(files.slice(0, stagedCount), files.slice(stagedCount), Array(sentCount));
    expect(all).toEqual(files.slice(0, expectedCount));
    expect(useMediaToastStore.getState().message).toBe(message);
  },
);
