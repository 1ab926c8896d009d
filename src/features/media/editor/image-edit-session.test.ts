import { beforeEach, expect, test, vi } from 'vitest';
import type { EditStroke } from '@/model/types/media';
import type { ImageArea, ImageDimensions } from '@/platform/image-types';
import { createImageEditSession } from './image-edit-session';

let files: Map<string, ImageDimensions>;
let fileCount = 0;
const renderEditedImage = vi.fn();

const createFile = (image: ImageDimensions) => {
  const uri = `file-${++fileCount}`;
  files.set(uri, image);
  return { uri, ...image };
};

vi.mock('@/platform/image-processing', () => ({
  getImageSize: async (uri: string) => files.get(uri),
  openForEditing: async (uri: string) => {
    if (uri === 'broken') throw new Error('not an image');
    return { uri, ...files.get(uri) };
  },
  cropImage: async (_uri: string, { width, height }: ImageArea) => createFile({ width, height }),
  rotateImage: async (uri: string) => {
    const { width, height } = files.get(uri)!;
    return createFile({ width: height, height: width });
  },
  blurImage: async () => createFile({ width: 640, height: 480 }).uri,
  renderEditedImage: async (...args: unknown[]) => {
    renderEditedImage(...args);
    return createFile(args[1] as ImageDimensions);
  },
  deleteImage: (uri: string) => files.delete(uri),
}));

const STROKE: EditStroke = { tool: 'pen', color: '#FF3B30', width: 8, points: [{ x: 600, y: 20 }] };

async function openSession(width = 4000, height = 3000) {
  files.set('photo', { width, height });
  const session = createImageEditSession('photo');
  await session.load();
  const current = () => session.store.getState().history.at(-1)!;
  return { ...session, current, historyLength: () => session.store.getState().history.length };
}

beforeEach(() => {
  files = new Map();
  renderEditedImage.mockClear();
});

test('undo after a crop restores the whole image and its strokes', async () => {
  const { openCrop, moveCrop, applyCrop, addStroke, undo, reset, current, historyLength } =
    await openSession();
  addStroke(STROKE);
  openCrop();
  moveCrop({ x: 99.6, y: 0, width: 1000.2, height: 9000 });
  await applyCrop();
  expect(current()).toMatchObject({ width: 1000, height: 3000, strokes: [{ points: [{ x: 500, y: 20 }] }] });
  undo();
  expect(current()).toMatchObject({ uri: 'photo', width: 4000, strokes: [STROKE] });
  reset();
  undo();
  expect([historyLength(), current().strokes]).toEqual([1, []]);
});

test('blurred content is no easier to read after cropping to a small part', async () => {
  const { openCrop, moveCrop, applyCrop, rotateDraft, current } = await openSession();
  openCrop();
  moveCrop({ x: 1000, y: 1500, width: 1000, height: 500 });
  await applyCrop();
  expect(files.get(current().blurUri!)).toEqual({ width: 160, height: 80 });
  openCrop();
  await rotateDraft();
  await applyCrop();
  expect(files.get(current().blurUri!)).toEqual({ width: 80, height: 160 });
});

test('a crop that removes nothing is not an undo step, but a rotation alone is', async () => {
  const { openCrop, applyCrop, rotateDraft, cancelCrop, addStroke, current, historyLength } =
    await openSession();
  addStroke(STROKE);
  const fileCountBefore = files.size;
  openCrop();
  await applyCrop();
  expect([historyLength(), files.size]).toEqual([2, fileCountBefore]);

  openCrop();
  await rotateDraft();
  cancelCrop();
  expect(current().uri).toBe('photo');

  openCrop();
  for (let turns = 0; turns < 3; turns++) await rotateDraft();
  await applyCrop();
  expect(historyLength()).toBe(3);
  expect(current()).toMatchObject({
    width: 3000,
    height: 4000,
    strokes: [{ points: [{ x: 2980, y: 600 }] }],
  });
  openCrop();
  await rotateDraft();
  await applyCrop();
  expect(current()).toMatchObject({ width: 4000, height: 3000, strokes: [STROKE] });
});

test('a cancelled step has no effect', async () => {
  const { store, openCrop, applyCrop, moveCrop, cancelCrop, finish, dispose, historyLength } =
    await openSession();
  openCrop();
  moveCrop({ x: 0, y: 0, width: 100, height: 100 });
  const cropping = applyCrop();
  cancelCrop();
  await cropping;
  expect([historyLength(), store.getState().isBusy]).toEqual([1, false]);

  const onDone = vi.fn();
  const finishing = finish(onDone);
  dispose();
  await finishing;
  expect(onDone).not.toHaveBeenCalled();
  expect([...files.keys()]).toEqual(['photo']);
});

test.each([
  [4000, 3000, 2560, 1920],
  [376, 5120, 188, 2560],
  [1280, 960, 1280, 960],
])('an image of %d × %d is saved as %d × %d, and all intermediate files are deleted', async (...sides) => {
  const [width, height, finalWidth, finalHeight] = sides;
  const { finish, dispose, addStroke } = await openSession(width, height);
  addStroke(STROKE);
  const onDone = vi.fn();
  await finish(onDone);
  dispose();
  const [image] = onDone.mock.calls[0]!;
  expect(image).toMatchObject({ width: finalWidth, height: finalHeight });
  expect([...files.keys()]).toEqual(['photo', image.uri]);
  expect(renderEditedImage.mock.calls[0]![2].lines).toHaveLength(1);
});

test('the finished image is previewed before it is sent', async () => {
  const { store, finish, closePreview, send, dispose } = await openSession();
  await finish();
  closePreview();
  await finish();
  const onSend = vi.fn();
  send(onSend);
  dispose();
  expect(onSend).toHaveBeenCalledWith(store.getState().result);
  expect([...files.keys()]).toEqual(['photo', store.getState().result!.uri]);
});

test('an unreadable image is reported, and cannot be edited', async () => {
  const { store, load, finish, openCrop } = createImageEditSession('broken');
  await load();
  openCrop();
  await finish();
  expect(store.getState()).toMatchObject({ hasFailed: true, isBusy: false, crop: null, result: null });
});
