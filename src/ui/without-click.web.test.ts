// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { endPressWithoutClick } from './without-click.web';

test('the menu of the browser does not come after a long press that has done something', () => {
  const isRefused = () => !window.dispatchEvent(new Event('contextmenu', { cancelable: true }));
  endPressWithoutClick();
  expect(isRefused()).toBe(true);
  window.dispatchEvent(new Event('touchend'));
  expect(isRefused()).toBe(false);
});

test.each([
  ['a mouse that was held lifts no finger, and its next press has the menu of the browser', true, false],
  ['another finger ends no long press', false, true],
])('%s', (_, isPrimary, isRefused) => {
  endPressWithoutClick();
  window.dispatchEvent(Object.assign(new Event('pointerdown'), { isPrimary }));
  expect(window.dispatchEvent(new Event('contextmenu', { cancelable: true }))).toBe(!isRefused);
});
