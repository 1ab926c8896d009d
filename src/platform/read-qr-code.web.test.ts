import jsQR from 'jsqr';
import qrcode from 'qrcode-generator';
import { expect, test, vi } from 'vitest';
import { readQrCode } from './read-qr-code.web';

/** The side of one square of the code, in pixels. */
const MODULE = 4;
const MARGIN = 4 * MODULE;

/** Makes every image contain this code, light on a dark background. */
function showLightCode(text: string) {
  const code = qrcode(0, 'M');
  code.addData(text);
  code.make();
  const side = code.getModuleCount() * MODULE + 2 * MARGIN;
  const data = new Uint8ClampedArray(side * side * 4);
  const isCode = (pixel: number) => pixel >= MARGIN && pixel < side - MARGIN;
  const moduleAt = (pixel: number) => Math.floor((pixel - MARGIN) / MODULE);
  for (let y = 0; y < side; y++) {
    for (let x = 0; x < side; x++) {
      const isLight = isCode(x) && isCode(y) && code.isDark(moduleAt(y), moduleAt(x));
      data.fill(isLight ? 255 : 0, (y * side + x) * 4, (y * side + x) * 4 + 3);
    }
  }
  const context = { drawImage() {}, getImageData: () => ({ data }) };
  vi.stubGlobal('document', { createElement: () => ({ getContext: () => context }) });
  vi.stubGlobal(
    'Image',
    class {
      naturalWidth = side;
      naturalHeight = side;
      async decode() {}
    },
  );
  return { data, side };
}

test('a light code on a dark background is read from an image, even after the camera has scanned for dark codes only', async () => {
  const { data, side } = showLightCode('https://example.com');
  jsQR(data, side, side, { inversionAttempts: 'dontInvert' });
  expect(await readQrCode('blob:image')).toBe('https://example.com');
});
