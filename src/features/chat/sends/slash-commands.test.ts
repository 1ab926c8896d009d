import { expect, test } from 'vitest';
import { matchSlashCommands, parseAnnouncement } from './slash-commands';

test.each([
  ['/', 1],
  ['/NO', 1],
  ['/noty ', 0],
  ['noty', 0],
])('%j offers %d commands', (text, count) => {
  expect(matchSlashCommands(text)).toHaveLength(count);
});

test.each([
  ['/noty', ''],
  [' /NOTY  Сбор\nв пять ', 'Сбор\nв пять'],
  ['/notyСбор', '/notyСбор'],
  ['Сбор в пять', 'Сбор в пять'],
])('%j announces %j', (text, announcement) => {
  expect(parseAnnouncement(text)).toBe(announcement);
});
