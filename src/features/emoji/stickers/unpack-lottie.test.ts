import { gzipSync } from 'node:zlib';
import { expect, test } from 'vitest';
import { MAX_LOTTIE_BYTES, unpackLottie } from './unpack-lottie';

const bytes = (text: string) => new TextEncoder().encode(text);
const unpackJson = (animation: unknown) => JSON.parse(unpackLottie(bytes(JSON.stringify(animation))));
const compress = (text: string) => new Uint8Array(gzipSync(text));

test('compressed and plain animations are read alike', () => {
  const text = JSON.stringify({ nm: 'Огонь', layers: [] });
  expect(unpackLottie(compress(text))).toBe(text);
  expect(unpackLottie(bytes(text))).toBe(text);
});

test('layers without a transform get one, also inside assets', () => {
  const complete = { ks: { o: { a: 0, k: 50 } } };
  const { layers, assets } = unpackJson({
    layers: [{}, { ks: 7 }, complete],
    assets: [{ id: 'picture' }, { layers: [{}] }],
  });
  const standard = { ks: expect.objectContaining({ s: { a: 0, k: [100, 100, 100] }, o: { a: 0, k: 100 } }) };
  expect(layers).toEqual([standard, standard, complete]);
  expect(assets).toEqual([{ id: 'picture' }, { layers: [standard] }]);
});

test('expressions inside an animation are removed, positions are kept', () => {
  const expression = 'while (true) {}';
  const ks = { p: { a: 0, k: [1, 2], x: expression }, o: { x: { a: 0, k: 3 } } };
  const text = JSON.stringify({ layers: [{ ks }] }).replace('"x":"', '"\\u0078":"');
  expect(JSON.parse(unpackLottie(bytes(text)))).toEqual({
    layers: [{ ks: { p: { a: 0, k: [1, 2] }, o: { x: { a: 0, k: 3 } } } }],
  });
});

test.each([
  ['invalid JSON', bytes('<html>')],
  ['layers that are not a list', bytes('{"layers":{}}')],
  ['an empty layer', bytes('{"layers":[null]}')],
  ['asset layers that are not a list', bytes('{"layers":[],"assets":[{"layers":{}}]}')],
  ['a damaged file', compress('{"layers":[]}').subarray(0, 15)],
  ['a small file that is too large when unpacked', compress(`{"layers":[]}${' '.repeat(MAX_LOTTIE_BYTES)}`)],
])('rejects %s', (_, file) => {
  expect(() => unpackLottie(file)).toThrow();
});

test('unpacks no more than the size stated in the file', () => {
  const animation = '{"layers":[]}';
  const file = compress(animation + 'and more'.repeat(1000));
  new DataView(file.buffer, file.byteOffset).setUint32(file.length - 4, animation.length, true);
  expect(unpackLottie(file)).toBe(animation);
});
