import { expect, test } from 'vitest';
import { settings } from '@/settings';
import { harmlessPicture } from './pictures';

test.each([
  ['data:image/jpeg;base64,AAAA', true],
  ['content://contacts/1', true],
  [`${settings.apiBaseUrl}/users/1/avatar`, true],
  ['https://tracker.example/a.png', false],
  ['//tracker.example/a.png', false],
  [' https://tracker.example/a.png', false],
  [`${settings.apiBaseUrl}.tracker.example/a.png`, false],
  ['data:text/html,<b>', false],
])('the picture %j is drawn: %s', (uri, isDrawn) => {
  expect(harmlessPicture(uri)).toBe(isDrawn ? uri : null);
});
