/**
 * The phone's native image processing, with real bytes. As on a phone, transparent areas turn black in a
 * JPEG.
 */
import { File, Paths } from 'expo-file-system';

// biome-ignore lint/suspicious/noExplicitAny: the engine's types are those of browsers
type Engine = any;

export const startEngine = (): Promise<Engine> => require('canvaskit-wasm/bin/full/canvaskit.js')();

export const readBytes = (uri: string): Uint8Array => new File(uri).bytesSync();

/** Precedes a PNG, to simulate a format that only the phone itself can read. */
export const HEIC_START = Uint8Array.from('\0\0\0\x18ftypheic', (letter) => letter.charCodeAt(0));
const isHeic = (bytes: Uint8Array) => HEIC_START.every((byte, index) => bytes[index] === byte);

interface SaveOptions {
  format: 'png' | 'jpeg';
  compress?: number;
  base64?: boolean;
}

let savedCount = 0;

export function createImageManipulator(engine: Engine) {
  const manipulate = (uri: string) => {
    const bytes = readBytes(uri);
    const source = engine.MakeImageFromEncoded(isHeic(bytes) ? bytes.slice(HEIC_START.length) : bytes);
    let size = { width: source.width(), height: source.height() };
    return {
      resize({ width, height }: { width?: number; height?: number }) {
        const scale = width ? width / size.width : height! / size.height;
        size = { width: Math.round(size.width * scale), height: Math.round(size.height * scale) };
      },
      async renderAsync() {
        const surface = engine.MakeSurface(size.width, size.height);
        const canvas = surface.getCanvas();
        canvas.clear(engine.TRANSPARENT);
        canvas.scale(size.width / source.width(), size.height / source.height());
        canvas.drawImage(source, 0, 0);
        const image = surface.makeImageSnapshot();
        return {
          ...size,
          async saveAsync({ format, compress = 1, base64 = false }: SaveOptions) {
            const kind = format === 'png' ? engine.ImageFormat.PNG : engine.ImageFormat.JPEG;
            const file = new File(Paths.cache, `manipulated-${++savedCount}.${format}`);
            file.write(image.encodeToBytes(kind, compress * 100));
            return { uri: file.uri, ...size, ...(base64 && { base64: file.base64Sync() }) };
          },
        };
      },
    };
  };
  return { manipulate };
}
