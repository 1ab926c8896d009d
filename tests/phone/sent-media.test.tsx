import { beforeAll, expect, jest, test } from '@jest/globals';
import { File, Paths } from 'expo-file-system';
import { bytesAt, createImageManipulator, HEIC_START, startEngine } from './platform/image-manipulator';

let engine: Awaited<ReturnType<typeof startEngine>>;
let pictures: typeof import('@/platform/image-processing');

/** Duration in seconds, and whether there is sound. */
type Film = [number, boolean];
const films: Record<string, Film | null> = {};
let smallerVideo = '';

function play(uri: string) {
  const film = films[uri];
  const [duration, hasSound] = film ?? [0, false];
  const picture = save('frame.png', drawHalf());
  return {
    status: film ? 'readyToPlay' : 'loading',
    addListener(_: string, listener: (event: { status: string }) => void) {
      setTimeout(listener, 0, { status: 'error' });
      return { remove() {} };
    },
    duration,
    availableAudioTracks: hasSound ? [{}] : [],
    generateThumbnailsAsync: async () => [picture],
    release() {},
  };
}

beforeAll(async () => {
  engine = await startEngine();
  jest.doMock('@shopify/react-native-skia', () => {
    const painter = require('@shopify/react-native-skia/lib/commonjs/mock').Mock(engine);
    painter.Skia.Data.fromURI = async (uri: string) => painter.Skia.Data.fromBytes(bytesAt(uri));
    return painter;
  });
  jest.doMock('expo-image-manipulator', () => ({
    ...jest.requireActual<object>('expo-image-manipulator'),
    ImageManipulator: createImageManipulator(engine),
  }));
  jest.doMock('expo-video', () => ({ createVideoPlayer: play }));
  jest.doMock('react-native-compressor', () => ({ Video: { compress: async () => smallerVideo } }));
  pictures = require('@/platform/image-processing');
});

/** Draws an image that is half red, half transparent. */
function drawHalf() {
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

function colorsOf(bytes: Uint8Array) {
  const image = engine.MakeImageFromEncoded(bytes);
  const info = {
    ...image.getImageInfo(),
    colorType: engine.ColorType.RGBA_8888,
    colorSpace: engine.ColorSpace.SRGB,
  };
  const at = (x: number) => [...image.readPixels(x, 2, { ...info, width: 1, height: 1 })].slice(0, 3);
  return [at(2), at(image.width() - 3)].map((color) => color.map((part) => Math.round(part / 64)));
}

test('transparent parts of an image are white when it is sent, in full size and as a thumbnail', async () => {
  const uri = save('half.png', drawHalf());
  const redAndWhite = [
    [4, 0, 0],
    [4, 4, 4],
  ];
  const sent = await pictures.encodeImage(uri, { width: 20, quality: 0.9 });
  expect(sent).toMatchObject({ width: 20, height: 10 });
  expect(colorsOf(bytesAt(sent.uri))).toEqual(redAndWhite);
  const thumb = await pictures.encodeImageAsBase64(uri, { width: 16, quality: 0.9 });
  expect(colorsOf(Buffer.from(thumb!, 'base64'))).toEqual(redAndWhite);
});

test('a photo in a format that only the phone can read is opened for editing as a JPEG', async () => {
  const { uri, ...size } = await pictures.openForEditing(save('photo.jpeg', HEIC_START, drawHalf()));
  expect(size).toEqual({ width: 40, height: 20 });
  expect([...bytesAt(uri).slice(0, 2)]).toEqual([0xff, 0xd8]);
});

test.each<[string, Film | null, boolean]>([
  ['full length, with sound', [59.4, true], true],
  ['without sound', [60, false], false],
  ['cut short', [57, true], false],
  ['broken', null, false],
])('a compressed video is only sent if it is complete: %s', async (_, film, isSent) => {
  const original = 'file:///mock/cache/%D0%9C%D0%BE%D0%B9%20%D0%B4%D0%B5%D0%BD%D1%8C.mp4';
  films['file:///mock/cache/Мой день.mp4'] = [60, true]; // the player needs the decoded name
  smallerVideo = save('smaller.mp4', Uint8Array.of(1));
  films[smallerVideo] = film;
  const { compressVideo } =
    require('@/platform/video-compressor') as typeof import('@/platform/video-compressor');
  expect(await compressVideo(original, () => {})).toBe(isSent ? smallerVideo : null);
  expect(new File(smallerVideo).exists).toBe(isSent);
});
