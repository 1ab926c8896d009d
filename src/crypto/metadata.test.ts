import { expect, test, vi } from 'vitest';
import { ApiError, apiClient } from '@/session/api-client';
import {
  decryptContactAlias,
  decryptContactNote,
  decryptContactPhoto,
  decryptGroupDescription,
  decryptGroupTitle,
  decryptSpaceDescription,
  decryptSpaceName,
  decryptTopicTitle,
  encryptContactAlias,
  encryptContactNote,
  encryptContactPhoto,
  encryptGroupDescription,
  encryptGroupTitle,
  encryptSpaceName,
  encryptTopicTitle,
} from './metadata';

const readers = {
  title: decryptGroupTitle,
  topic: decryptTopicTitle,
  space: decryptSpaceName,
  alias: decryptContactAlias,
  note: decryptContactNote,
  photo: decryptContactPhoto,
};

test.each([
  ['title', async () => (await encryptGroupTitle('x', 7, 'Дача')).titleCiphertext, 7],
  ['topic', () => encryptTopicTitle('x', 'Дача'), 0],
  ['space', async () => (await encryptSpaceName('x', 'Дача')).nameCiphertext, 1],
  ['alias', () => encryptContactAlias('x', 2, 'Дача'), 2],
  ['note', () => encryptContactNote('x', 3, 'Дача'), 3],
  ['photo', () => encryptContactPhoto('x', 4, 'Дача'), 4],
])('without a key, the %s is scrambled and bound to its field', async (kind, write, version) => {
  vi.spyOn(apiClient, 'get').mockRejectedValue(new ApiError(404));
  const ciphertext = await write();
  expect(JSON.parse(ciphertext).v).toBe(version);
  for (const [name, read] of Object.entries(readers)) {
    expect(await read('x', ciphertext)).toBe(name === kind ? 'Дача' : null);
    expect(await read('y', ciphertext)).toBeNull();
    expect(await read('x', 'Дача')).toBeNull();
  }
});

test('a very long name is truncated, and cannot reverse the text direction', async () => {
  vi.spyOn(apiClient, 'get').mockRejectedValue(new ApiError(404));
  const { titleCiphertext } = await encryptGroupTitle('x', 1, `\u202E${'Дача '.repeat(10_000)}`);
  const title = await decryptGroupTitle('x', titleCiphertext);
  expect([title?.length, title?.slice(0, 4)]).toEqual([999, 'Дача']);
});

test('a name is displayed on one line, a description keeps its line breaks', async () => {
  vi.spyOn(apiClient, 'get').mockRejectedValue(new ApiError(404));
  const text = 'Дача\n\nи сад';
  const { titleCiphertext } = await encryptGroupTitle('x', 1, text);
  const { descriptionCiphertext } = await encryptGroupDescription('x', 1, text);
  const { nameCiphertext } = await encryptSpaceName('x', text);
  expect([
    await decryptGroupTitle('x', titleCiphertext),
    await decryptTopicTitle('x', await encryptTopicTitle('x', text)),
    await decryptSpaceName('x', nameCiphertext),
  ]).toEqual(Array(3).fill('Дача и сад'));
  expect([
    await decryptGroupDescription('x', descriptionCiphertext),
    await decryptSpaceDescription('x', nameCiphertext),
  ]).toEqual([text, text]);
});
