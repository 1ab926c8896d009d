import { expect, test } from 'vitest';
import { settings } from '@/settings';
import { asDataUri, createSolidWebp } from '../../tests/helpers/solid-image';
import { safeImageUri } from './safe-image-uri';

test.each([
  [asDataUri(createSolidWebp(800)), true],
  [asDataUri(createSolidWebp(16_384)), false],
  [`${asDataUri(createSolidWebp(800))}#`, false],
  ['data:image/svg+xml,<svg/>', false],
  ['content://contacts/1', true],
  [`${settings.apiBaseUrl}/users/1/avatar`, true],
  ['https://tracker.example/a.png', false],
  ['//tracker.example/a.png', false],
  [' https://tracker.example/a.png', false],
  [`${settings.apiBaseUrl}.tracker.example/a.png`, false],
  ['data:text/html,<b>', false],
])('the image %j is displayed: %s', (uri, isDisplayed) => {
  expect(safeImageUri(uri)).toBe(isDisplayed ? uri : null);
});
