import { expect, test } from 'vitest';
import { parseBotInfo } from './bots';

test.each([
  [{}, true],
  ['app-1', true],
  [true, true],
  [null, false],
  [undefined, false],
])('a bot with the main app %j has an app: %s', (mainApp, hasApp) => {
  expect(Boolean(parseBotInfo({ mainApp })?.mainApp)).toBe(hasApp);
});
