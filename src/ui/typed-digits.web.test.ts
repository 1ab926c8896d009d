// @vitest-environment jsdom
import { createElement, useState } from 'react';
import { expect, test, vi } from 'vitest';
import { openPage } from '../../tests/helpers/page';
import { useTypedDigits } from './typed-digits.web';

const { show } = openPage();
const onDigit = vi.fn();
let lock = () => {};

function Keypad() {
  useTypedDigits(onDigit);
  return createElement('output');
}
function Page() {
  const [isLocked, setLocked] = useState(false);
  lock = () => setLocked(true);
  return isLocked ? createElement(Keypad) : null;
}

test('a keypad that appears on its own receives the first digit typed once it is visible', async () => {
  show(createElement(Page));
  const isRendered = new Promise((resolve) =>
    new MutationObserver(resolve).observe(document.body, { childList: true, subtree: true }),
  );
  Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: false }); // in a browser, some effects run later
  lock();
  await isRendered;
  window.dispatchEvent(new KeyboardEvent('keydown', { key: '7' }));
  expect(onDigit).toHaveBeenCalledWith('7');
  Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });
});
