import { expect, test } from 'vitest';
import { fileExtension, guessMimeFromFileName } from './file-types';
import { formatSelectionTitle, formatVideoDuration } from './gallery-texts';

test.each([
  [0, 'Галерея'],
  [21, 'Выбрана 21 фотография'],
  [2, 'Выбраны 2 фотографии'],
  [111, 'Выбрано 111 фотографий'],
])('%d selected photos have the title %j', (count, title) => {
  expect(formatSelectionTitle(count)).toBe(title);
});

test.each([
  [5, '0:05'],
  [65, '1:05'],
  [3725, '1:02:05'],
  [36000, '10:00:00'],
])('a video of %d s shows %s', (seconds, text) => {
  expect(formatVideoDuration(seconds)).toBe(text);
});

test.each([
  ['Photo.JPG', 'jpg', 'image/jpeg'],
  ['archive.tar.gz', 'gz', 'application/octet-stream'],
  ['.env', '', 'application/octet-stream'],
  ['a.', '', 'application/octet-stream'],
  ['README', '', 'application/octet-stream'],
  ['a.constructor', 'constructor', 'application/octet-stream'],
])('%s has the extension %j and the type %s', (name, extension, mime) => {
  expect([fileExtension(name), guessMimeFromFileName(name)]).toEqual([extension, mime]);
});
