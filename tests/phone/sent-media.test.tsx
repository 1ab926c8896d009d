import { beforeAll, expect, jest, test } from '@jest/globals';
import { File, Paths } from 'expo-file-system';
import { createImageManipulator, HEIC_START, readBytes, startEngine } from './platform/image-manipulator';

let engine: Awaited<ReturnType<typeof startEngine>>;
let imageProcessing: typeof import('@/platform/image-processing');

/** Duration in seconds, and whether there is sound. */
type VideoInfo = [number, boolean];
const videos: Record<string, VideoInfo | null> = {};
let compressedUri = '';

function createPlayer(uri: string) {
  const video = videos[uri];
  const [duration, hasSound] = video ?? [0, false];
  const thumbnail = save('frame.png', drawHalfRed());
  return {
    status: video ? 'readyToPlay' : 'loading',
    addListener(_: string, listener: (event: { status: string }) => void) {
      setTimeout(listener, 0, { status: 'error' });
      return { remove() {} };
    },
    duration,
    availableAudioTracks: hasSound ? [{}] : [],
    generateThumbnailsAsync: async () => [thumbnail],
    release() {},
  };
}

beforeAll(async () => {
  engine = await startEngine();
  jest.doMock('@shopify/react-native-skia', () => {
    const skia = require('@shopify/react-native-skia/lib/commonjs/mock').Mock(engine);
    skia.Skia.Data.fromURI = async (uri: string) => skia.Skia.Data.fromBytes(readBytes(uri));
    return skia;
  });
  jest.doMock('expo-image-manipulator', () => ({
    ...jest.requireActual<object>('expo-image-manipulator'),
    ImageManipulator: createImageManipulator(engine),
  }));
  jest.doMock('expo-video', () => ({ createVideoPlayer: createPlayer }));
  jest.doMock('react-native-compressor', () => ({ Video: { compress: async () => compressedUri } }));
  imageProcessing = require('@/platform/image-processing');
});

/** Draws an image that is half red, half transparent. */
function drawHalfRed() {
  const surface = engine.MakeSurface(40, 20);
  const paint = new engine.Paint();
  paint.setColor(engine.Color(255, 0, 0));
  surface.getCanvas().clear(engine.TRANSPARENT);
  surface.getCanvas().drawRect(engine.XYWHRect(0, 0, 20, 20), paint);
  return surface.makeImageSnapshot().encodeToBytes() as Uint8Array;
}

function save(name: string, ...parts: Uint8Array[]) {
  const file = new File(Paths.cache, name);
  file.write(Buffer.concat(parts));
  return file.uri;
}

/**
 * Returns the colours near the left and the right edge. Channels range from 0 to 4 only, because a JPEG
 * changes colours slightly.
 */
function readEdgeColors(bytes: Uint8Array) {
  const image = engine.MakeImageFromEncoded(bytes);
  const info = {
    ...image.getImageInfo(),
    colorType: engine.ColorType.RGBA_8888,
    colorSpace: engine.ColorSpace.SRGB,
  };
  const readColor = (x: number) => [...image.readPixels(x, 2, { ...info, width: 1, height: 1 })].slice(0, 3);
  const colors = [readColor(2), readColor(image.width() - 3)];
  return colors.map((color) => color.map((channel) => Math.round(channel / 64)));
}

test('transparent parts of an image are white when it is sent, in full size and as a thumbnail', async () => {
  const uri = save('half.png', drawHalfRed());
  const redAndWhite = [
    [4, 0, 0],
    [4, 4, 4],
  ];
  const sent = await imageProcessing.encodeImage(uri, { width: 20, quality: 0.9 });
  expect(sent).toMatchObject({ width: 20, height: 10 });
  expect(readEdgeColors(readBytes(sent.uri))).toEqual(redAndWhite);
  const thumb = await imageProcessing.encodeImageAsBase64(uri, { width: 16, quality: 0.9 });
  expect(readEdgeColors(Buffer.from(thumb!, 'base64'))).toEqual(redAndWhite);
});

test('a photo in a format that only the phone can read is opened for editing as a JPEG', async () => {
  const { uri, ...size } = await imageProcessing.openForEditing(
    save('photo.jpeg', HEIC_START, drawHalfRed()),
  );
  expect(size).toEqual({ width: 40, height: 20 });
  expect([...readBytes(uri).slice(0, 2)]).toEqual([0xff, 0xd8]);
});

test.each<[string, VideoInfo | null, boolean]>([
  ['full length, with sound', [59.4, true], true],
  ['without sound', [60, false], false],
  ['cut short', [57, true], false],
  ['broken', null, false],
])('a compressed video is only sent if it is complete: %s', async (_, video, isSent) => {
  const original = 'file:///mock/cache/%D0%9C%D0%BE%D0%B9%20%D0%B4%D0%B5%D0%BD%D1%8C.mp4';
  videos['file:///mock/cache/Мой день.mp4'] = [60, true]; // the player needs the decoded name
  compressedUri = save('smaller.mp4', Uint8Array.of(1));
  videos[compressedUri] = video;
  const { compressVideo } =
    require('@/platform/video-compressor') as typeof import('@/platform/video-compressor');
  expect(await compressVideo(original, () => {})).toBe(isSent ? compressedUri : null);
  expect(new File(compressedUri).exists).toBe(isSent);
});
