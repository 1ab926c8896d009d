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

test('the second click of a double one presses nothing that the first has brought there', () => {
  const heard: string[] = [];
  const button = (name: string) => {
    const element = document.body.appendChild(document.createElement('button'));
    element.tabIndex = 0;
    element.addEventListener('click', () => heard.push(name));
    return (detail: number, clientX = 0) =>
      element.dispatchEvent(new MouseEvent('click', { bubbles: true, detail, clientX }));
  };
  const [decline, next] = [button('decline'), button('next')];
  decline(1);
  next(2);
  decline(2);
  next(3); // who goes on pressing means it
  next(2, 40); // a key beside it
  expect(heard).toEqual(['decline', 'decline', 'next', 'next']);
});
