// @vitest-environment jsdom
import { createElement, useRef, useState } from 'react';
import type { HostInstance } from 'react-native';
import { expect, test, vi } from 'vitest';
import { openPage } from '../../../../../tests/helpers/page';
import { useSuggestionKeys } from './use-suggestion-keys.web';

const { show } = openPage();
const onKeyDown = vi.fn(() => true);
let setListOpen = (_isOpen: boolean) => {};

function Field() {
  const list = useRef<HostInstance>(null);
  const [isOpen, setOpen] = useState(false);
  setListOpen = setOpen;
  useSuggestionKeys(list, isOpen, { onKeyDown, onTextChange() {} });
  return createElement('div', null, isOpen && createElement('ul', { ref: list }), createElement('textarea'));
}

test('a list that opens on its own handles the first key pressed after it appears', async () => {
  const setActEnvironment = (IS_REACT_ACT_ENVIRONMENT: boolean) =>
    Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT });
  show(createElement(Field));
  setActEnvironment(false); // as in a browser, effects may run after the DOM has changed
  const isRendered = new Promise((resolve) =>
    new MutationObserver(resolve).observe(document.body, { childList: true, subtree: true }),
  );
  setListOpen(true);
  await isRendered;
  setActEnvironment(true);
  const key = new KeyboardEvent('keydown', { key: 'ArrowDown', bubbles: true });
  document.querySelector('textarea')!.dispatchEvent(key);
  expect(onKeyDown).toHaveBeenCalledWith('ArrowDown');
});
