import { expect, test } from 'vitest';
import { bytesToBase64, joinBytes, textToBytes } from '@/crypto/encoding';
import { measureCpuTime } from '../../../tests/helpers/cpu-time';
import { createSolidWebp } from '../../../tests/helpers/solid-image';
import { id3TagLength, parseId3 } from './id3';

const synchsafe = (value: number) => [21, 14, 7, 0].map((shift) => (value >> shift) & 127);
const uint = (value: number, length: number) =>
  Array.from({ length }, (_, index) => (value >> (8 * (length - 1 - index))) & 255);

type Frame = [id: string, data: ArrayLike<number>];

function tag(version: number, frames: Frame[], extendedHeader: number[] = []): Uint8Array {
  const body = frames.map(([id, data]) => {
    const size = version >= 4 ? synchsafe(data.length) : uint(data.length, version === 2 ? 3 : 4);
    const frameFlags = version === 2 ? [] : [0, 0];
    return joinBytes(textToBytes(id), Uint8Array.from([...size, ...frameFlags]), Uint8Array.from(data));
  });
  const content = joinBytes(Uint8Array.from(extendedHeader), ...body);
  const flags = extendedHeader.length > 0 ? 0x40 : 0;
  return joinBytes(
    textToBytes('ID3'),
    Uint8Array.from([version, 0, flags, ...synchsafe(content.length)]),
    content,
  );
}

const toBytes = (text: string) => [...textToBytes(text)];
const utf8 = (text: string) => [3, ...toBytes(text)];
const NO_TAGS = { title: null, artist: null, cover: null };

test.each<[string, number[], string]>([
  ['undeclared Cyrillic', [0, 0xcc, 0xee, 0xf1, 0xf2, 0x20, 0xb9, 0x31], 'Мост №1'],
  ['one undeclared Cyrillic letter, which could be French', [0, 0xe9], 'й'],
  ['Western European characters', [0, 0x31, 0xb0], '1°'],
  ['big-endian UTF-16 with a byte order mark', [1, 0xfe, 0xff, 0x04, 0x1c, 0, 0], 'М'],
  ['little-endian UTF-16 with a byte order mark', [1, 0xff, 0xfe, 0x1c, 0x04], 'М'],
  ['UTF-16 whose byte order mark is missing', [1, 0x1c, 0x04, 0x20], 'М'],
  ['UTF-16 that needs no byte order mark', [2, 0x04, 0x1c], 'М'],
  [
    'UTF-8 with a byte order mark, spaces and zeros',
    [3, 0xef, 0xbb, 0xbf, ...toBytes(' Мост 🌉 '), 0, 0],
    'Мост 🌉',
  ],
  ['an emoji as two encoded surrogates', [3, 0xed, 0xa0, 0xbc, 0xed, 0xbc, 0x89], '🌉'],
])('titles are decoded whatever their encoding: %s', (_, data, title) => {
  expect(parseId3(tag(3, [['TIT2', data]]))?.title).toBe(title);
});

const IMAGE = [...createSolidWebp(3000)];
const toDataUrl = (type: string) => `data:image/${type};base64,${bytesToBase64(Uint8Array.from(IMAGE))}`;
const jpeg = [0, ...toBytes('image/jpeg'), 0, 3, ...toBytes('face'), 0, ...IMAGE];

test.each<[string, Uint8Array, object | null]>([
  [
    'a tag of version 2',
    tag(2, [
      ['TT2', utf8('Мост')],
      ['TP1', utf8('Эхо')],
      ['PIC', [0, ...toBytes('PNG'), 3, 0, ...IMAGE]],
    ]),
    { title: 'Мост', artist: 'Эхо', cover: toDataUrl('png') },
  ],
  [
    'an extended header whose size excludes itself',
    tag(3, [['TIT2', utf8('Мост')]], [...uint(6, 4), ...Array(6).fill(0)]),
    { ...NO_TAGS, title: 'Мост' },
  ],
  [
    'an extended header whose size includes itself',
    tag(4, [['TIT2', utf8('Мост')]], [...synchsafe(6), 1, 0]),
    { ...NO_TAGS, title: 'Мост' },
  ],
  [
    'a cover described in UTF-16',
    tag(4, [['APIC', [1, ...toBytes('image/png'), 0, 3, 0xff, 0xfe, 0x00, 0x04, 0, 0, ...IMAGE]]]),
    { ...NO_TAGS, cover: toDataUrl('png') },
  ],
  [
    'an oversized cover before a small one',
    tag(3, [
      ['APIC', new Uint8Array(1_572_865)],
      ['APIC', jpeg],
    ]),
    { ...NO_TAGS, cover: toDataUrl('jpeg') },
  ],
  [
    'a cover with too many pixels',
    tag(3, [
      ['TIT2', utf8('Мост')],
      ['APIC', [0, ...toBytes('image/jpeg'), 0, 3, 0, ...createSolidWebp(16_384)]],
    ]),
    { ...NO_TAGS, title: 'Мост' },
  ],
  [
    'an empty title after a real one',
    tag(3, [
      ['TIT2', utf8('Мост')],
      ['TIT2', [3]],
    ]),
    { ...NO_TAGS, title: 'Мост' },
  ],
  [
    'the frames before a damaged one',
    tag(3, [
      ['TIT2', utf8('Мост')],
      ['APIC', [0, 1]],
      ['TPE1', utf8('Эхо')],
    ]),
    { ...NO_TAGS, title: 'Мост' },
  ],
  [
    'a truncated tag',
    tag(3, [
      ['TPE1', utf8('Эхо')],
      ['TIT2', utf8('Мост')],
    ]).slice(0, -1),
    { ...NO_TAGS, artist: 'Эхо' },
  ],
  ['a future version', tag(5, [['TIT2', utf8('Мост')]]), null],
  ['audio without a tag', Uint8Array.from([0xff, 0xfb, ...Array(20).fill(0)]), null],
])('everything readable is parsed: %s', (_, bytes, tags) => {
  expect(parseId3(bytes)).toEqual(tags);
});

test('a title of zeros takes no longer to parse than others', () => {
  const title = new Uint8Array(300_001);
  title[300_000] = 65;
  expect(measureCpuTime(() => parseId3(tag(3, [['TIT2', title]])))).toBeLessThan(2000);
});

test('the header gives the length of a tag', () => {
  expect(id3TagLength(Uint8Array.from([...toBytes('ID3'), 4, 0, 0, 0, 0, 2, 1]))).toBe(10 + 257);
  expect(id3TagLength(Uint8Array.from(toBytes('ID3')))).toBe(0);
});
