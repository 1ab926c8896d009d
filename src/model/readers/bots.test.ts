import { expect, test } from 'vitest';
import { readBotInfo } from './bots';

test.each([
  [{}, true],
  ['app-1', true],
  [true, true],
  [null, false],
  [undefined, false],
])('a bot whose main app is %j has one: %s', (mainApp, hasApp) => {
  expect(Boolean(readBotInfo({ mainApp })?.mainApp)).toBe(hasApp);
});
