// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { suppressClickAfterPress } from './suppress-click.web';

test('the browser’s menu does not open after a long press that was handled', () => {
  const isPrevented = () => !window.dispatchEvent(new Event('contextmenu', { cancelable: true }));
  suppressClickAfterPress();
  expect(isPrevented()).toBe(true);
  window.dispatchEvent(new Event('touchend'));
  expect(isPrevented()).toBe(false);
});

test.each([
  ['after a long press with a mouse, the next press opens the browser’s menu', true, false],
  ['a second finger does not end a long press', false, true],
])('%s', (_, isPrimary, isPrevented) => {
  suppressClickAfterPress();
  window.dispatchEvent(Object.assign(new Event('pointerdown'), { isPrimary }));
  expect(window.dispatchEvent(new Event('contextmenu', { cancelable: true }))).toBe(!isPrevented);
});

test('the second click of a double click does not press anything that the first one has brought up', () => {
  const clicked: string[] = [];
  /** Returns a function that clicks the new button. `detail` is the number of clicks in quick succession. */
  const button = (name: string) => {
    const element = document.body.appendChild(document.createElement('button'));
    element.tabIndex = 0;
    element.ariaLabel = name;
    element.addEventListener('click', () => clicked.push(name));
    return (detail: number, clientX = 0) =>
      element.dispatchEvent(new MouseEvent('click', { bubbles: true, detail, clientX }));
  };
  const [decline, next] = [button('decline'), button('next')];
  decline(1);
  next(2);
  decline(2);
  next(3); // repeated clicks are intentional
  next(2, 40); // the key beside it
  expect(clicked.splice(0)).toEqual(['decline', 'decline', 'next', 'next']);

  const [back, secondBack] = [button('Назад'), button('Назад')];
  back(1);
  secondBack(2); // back through two screens
  expect(clicked.splice(0)).toEqual(['Назад', 'Назад']);
});

test.each([
  ['Записать', 'Отправить', 1],
  ['К упоминанию, новых: 10', 'К упоминанию, новых: 9', 2],
])('«%s» that has become «%s» receives %i clicks of a double click', (before, after, expected) => {
  const element = document.body.appendChild(document.createElement('button'));
  element.ariaLabel = before;
  const press = vi.fn(() => {
    element.ariaLabel = after;
  });
  element.addEventListener('click', press);
  for (const detail of [1, 2]) element.dispatchEvent(new MouseEvent('click', { bubbles: true, detail }));
  expect(press).toHaveBeenCalledTimes(expected);
});
