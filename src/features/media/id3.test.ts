import { expect, test } from 'vitest';
import { bytesToBase64, joinBytes, textToBytes } from '@/crypto/encoding';
import { measureCpuTime } from '../../../tests/helpers/cpu-time';
import { createSolidWebp } from '../../../tests/helpers/solid-image';
import { id3TagLength, parseId3 } from './id3';

const spaced = (value: number) => [21, 14, 7, 0].map((shift) => (value >> shift) & 127);
const plain = (value: number, length: number) =>
  Array.from({ length }, (_, index) => (value >> (8 * (length - 1 - index))) & 255);

type Frame = [id: string, data: ArrayLike<number>];

function tag(version: number, frames: Frame[], extension: number[] = []): Uint8Array {
  const body = frames.map(([id, data]) => {
    const size =
      version === 2 ? plain(data.length, 3) : version === 3 ? plain(data.length, 4) : spaced(data.length);
    return joinBytes(
      textToBytes(id),
      Uint8Array.from([...size, ...(version === 2 ? [] : [0, 0])]),
      Uint8Array.from(data),
    );
  });
  const content = joinBytes(Uint8Array.from(extension), ...body);
  const flags = extension.length > 0 ? 0x40 : 0;
  return joinBytes(
    textToBytes('ID3'),
    Uint8Array.from([version, 0, flags, ...spaced(content.length)]),
    content,
  );
}

const letters = (text: string) => [...textToBytes(text)];
const utf8 = (text: string) => [3, ...letters(text)];
const NOTHING = { title: null, artist: null, cover: null };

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
    [3, 0xef, 0xbb, 0xbf, ...letters(' Мост 🌉 '), 0, 0],
    'Мост 🌉',
  ],
  ['an emoji as two encoded surrogates', [3, 0xed, 0xa0, 0xbc, 0xed, 0xbc, 0x89], '🌉'],
])('a title in %s', (_, data, title) => {
  expect(parseId3(tag(3, [['TIT2', data]]))?.title).toBe(title);
});

const PICTURE = [...createSolidWebp(3000)];
const asUrl = (type: string) => `data:image/${type};base64,${bytesToBase64(Uint8Array.from(PICTURE))}`;
const jpeg = [0, ...letters('image/jpeg'), 0, 3, ...letters('face'), 0, ...PICTURE];

test.each<[string, Uint8Array, object | null]>([
  [
    'an old tag',
    tag(2, [
      ['TT2', utf8('Мост')],
      ['TP1', utf8('Эхо')],
      ['PIC', [0, ...letters('PNG'), 3, 0, ...PICTURE]],
    ]),
    { title: 'Мост', artist: 'Эхо', cover: asUrl('png') },
  ],
  [
    'an extended header whose size excludes itself',
    tag(3, [['TIT2', utf8('Мост')]], [...plain(6, 4), ...Array(6).fill(0)]),
    { ...NOTHING, title: 'Мост' },
  ],
  [
    'an extended header whose size includes itself',
    tag(4, [['TIT2', utf8('Мост')]], [...spaced(6), 1, 0]),
    { ...NOTHING, title: 'Мост' },
  ],
  [
    'a cover described in UTF-16',
    tag(4, [['APIC', [1, ...letters('image/png'), 0, 3, 0xff, 0xfe, 0x00, 0x04, 0, 0, ...PICTURE]]]),
    { ...NOTHING, cover: asUrl('png') },
  ],
  [
    'an oversized cover before a small one',
    tag(3, [
      ['APIC', new Uint8Array(1_572_865)],
      ['APIC', jpeg],
    ]),
    { ...NOTHING, cover: asUrl('jpeg') },
  ],
  [
    'a cover with too many pixels',
    tag(3, [
      ['TIT2', utf8('Мост')],
      ['APIC', [0, ...letters('image/jpeg'), 0, 3, 0, ...createSolidWebp(16_384)]],
    ]),
    { ...NOTHING, title: 'Мост' },
  ],
  [
    'an empty title after a real one',
    tag(3, [
      ['TIT2', utf8('Мост')],
      ['TIT2', [3]],
    ]),
    { ...NOTHING, title: 'Мост' },
  ],
  [
    'the frames before a damaged one',
    tag(3, [
      ['TIT2', utf8('Мост')],
      ['APIC', [0, 1]],
      ['TPE1', utf8('Эхо')],
    ]),
    { ...NOTHING, title: 'Мост' },
  ],
  [
    'a truncated tag',
    tag(3, [
      ['TPE1', utf8('Эхо')],
      ['TIT2', utf8('Мост')],
    ]).slice(0, -1),
    { ...NOTHING, artist: 'Эхо' },
  ],
  ['a future version', tag(5, [['TIT2', utf8('Мост')]]), null],
  ['audio without a tag', Uint8Array.from([0xff, 0xfb, ...Array(20).fill(0)]), null],
])('%s', (_, bytes, tags) => {
  expect(parseId3(bytes)).toEqual(tags);
});

test('a title of zeros takes no longer to parse than others', () => {
  const title = new Uint8Array(300_001);
  title[300_000] = 65;
  expect(measureCpuTime(() => parseId3(tag(3, [['TIT2', title]])))).toBeLessThan(2000);
});

test('the header gives the length of a tag', () => {
  expect(id3TagLength(Uint8Array.from([...letters('ID3'), 4, 0, 0, 0, 0, 2, 1]))).toBe(10 + 257);
  expect(id3TagLength(Uint8Array.from(letters('ID3')))).toBe(0);
});
