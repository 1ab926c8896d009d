import { expect, test } from 'vitest';
import { patchLoopCount } from './loop-count';

const ascii = (value: string) => [...value].map((character) => character.charCodeAt(0));
const uint32 = (value: number) => [value & 255, (value >> 8) & 255, (value >> 16) & 255, value >>> 24];
const chunk = (name: string, content: number[]) => [
  ...ascii(name),
  ...uint32(content.length),
  ...content,
  ...(content.length % 2 ? [0] : []),
];
const frame = (ms: number) => chunk('ANMF', [...Array(12).fill(0), ...uint32(ms).slice(0, 3), 0xff, 1]);
const ANIM = chunk('ANIM', [1, 2, 3, 4, 0, 0]);
const webp = (...chunks: number[][]) =>
  new Uint8Array([...ascii('RIFF'), 0, 0, 0, 0, ...ascii('WEBP'), ...chunks.flat()]);

test('an animation plays once, or as often as needed to reach a minimum duration', () => {
  const once = patchLoopCount(webp(ANIM, frame(1200), frame(0), [1, 2, 3]), 1);
  expect(once.durationMs).toBe(1210);
  const backgroundAndLoopCount = [...once.bytes.subarray(20, 26)];
  expect(backgroundAndLoopCount).toEqual([1, 2, 3, 4, 1, 0]);
  expect(patchLoopCount(webp(ANIM, frame(600), frame(600)), 1, 5000).durationMs).toBe(6000);
});

test.each([
  ['Invalid WebP', new Uint8Array(ascii('<html></html>'))],
  ['Invalid WebP chunk', webp(ANIM, frame(100), frame(100)).subarray(0, -4)],
  ['WebP is not animated', webp(ANIM, frame(100))],
  ['WebP is not animated', webp(frame(100), frame(100))],
])('an unusable file is rejected with "%s"', (message, bytes) => {
  expect(() => patchLoopCount(bytes, 1)).toThrow(message);
});

test('a loop count out of range is rejected', () => {
  expect(() => patchLoopCount(webp(ANIM, frame(10), frame(10)), 1, 1e7)).toThrow('out of range');
});
