import { expect, test } from 'vitest';
import { settings } from '@/settings';
import { asDataUri, plainWebp } from '../../tests/helpers/plain-picture';
import { harmlessPicture } from './pictures';

test.each([
  [asDataUri(plainWebp(800)), true],
  [asDataUri(plainWebp(16_384)), false],
  [`${asDataUri(plainWebp(800))}#`, false],
  ['data:image/svg+xml,<svg/>', false],
  ['content://contacts/1', true],
  [`${settings.apiBaseUrl}/users/1/avatar`, true],
  ['https://tracker.example/a.png', false],
  ['//tracker.example/a.png', false],
  [' https://tracker.example/a.png', false],
  [`${settings.apiBaseUrl}.tracker.example/a.png`, false],
  ['data:text/html,<b>', false],
])('the image %j is displayed: %s', (uri, isDrawn) => {
  expect(harmlessPicture(uri)).toBe(isDrawn ? uri : null);
});
