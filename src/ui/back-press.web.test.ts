// @vitest-environment jsdom
import { act, type ComponentRef, createElement, type ReactNode, useRef } from 'react';
import { Pressable, TextInput, View } from 'react-native';
import { beforeEach, expect, test, vi } from 'vitest';
import { openPage } from '../../tests/helpers/page';
import { useBackPress, useFocusTrap, useLayerFocus } from './back-press.web';
import { ModalWindow } from './modal-window.web';

vi.mock('react-native-safe-area-context', () => import('../../tests/helpers/safe-area'));

/** As in mobile browsers: each watcher receives one event, and only the latest watcher does. */
const watchers: FakeCloseWatcher[] = [];
class FakeCloseWatcher extends EventTarget {
  constructor() {
    super();
    watchers.push(this);
  }
  destroy() {
    watchers.splice(watchers.indexOf(this), 1);
  }
}
vi.stubGlobal('CloseWatcher', FakeCloseWatcher);
const pressBack = () => act(() => void watchers.pop()?.dispatchEvent(new Event('close')));

const { show } = openPage();
const leaveCalls: string[] = [];
beforeEach(() => {
  leaveCalls.length = 0;
});

const leave = (name: string) => () => {
  leaveCalls.push(name);
};

function Layer({ name, children }: { name: string; children?: ReactNode }) {
  useBackPress(true, leave(name));
  return children;
}

const layer = (name: string, children?: ReactNode) => createElement(Layer, { key: name, name }, children);
const modal = (name: string, children?: ReactNode) =>
  createElement(ModalWindow, { key: name, label: name, onRequestClose: leave(name), children });

function press(key: string, shiftKey = false) {
  for (const type of ['keydown', 'keyup']) {
    act(() => {
      document.activeElement!.dispatchEvent(
        new KeyboardEvent(type, { key, shiftKey, bubbles: true, cancelable: true }),
      );
    });
  }
}

test.each([
  ['Escape', () => press('Escape')],
  ['the back button of a phone', pressBack],
])('%s closes the topmost layer, and only that', (_way, goBack) => {
  const page = layer('page');
  show(page);
  show(page, layer('menu'));
  goBack();
  show(page, modal('dialog'));
  goBack();
  show(page, modal('dialog', layer('menu in the dialog')));
  goBack();
  goBack(); // still open, as the layer may only have gone back a step
  show(page, modal('dialog'));
  goBack();
  show(page);
  goBack();
  expect(leaveCalls).toEqual([
    'menu',
    'dialog',
    'menu in the dialog',
    'menu in the dialog',
    'dialog',
    'page',
  ]);
  expect(watchers).toHaveLength(1);
  show();
  expect(watchers).toEqual([]); // from here, going back leads to the previous page
});

function Menu({ withArrows }: { withArrows: boolean }) {
  const menu = useRef<ComponentRef<typeof View>>(null);
  useLayerFocus(menu);
  useFocusTrap(menu, withArrows);
  const items = ['first', 'second', 'last'].map((id) => createElement(Pressable, { key: id, id }));
  const field = createElement(TextInput, { key: 'field', id: 'field' });
  return createElement(View, { ref: menu, tabIndex: -1 }, [...items, field]);
}
const opener = createElement(Pressable, { key: 'opener', id: 'opener' });
const getFocusedId = () => document.activeElement!.id;
/** Presses the keys one after the other. Returns which element has the focus after each. */
const pressAll = (keys: string[]) =>
  keys.map((key) => {
    press(key);
    return getFocusedId();
  });

test('the arrow keys cycle through a menu except in its fields, and the focus returns when it closes', async () => {
  show(opener);
  act(() => document.getElementById('opener')!.focus());
  show(opener, createElement(Menu, { key: 'menu', withArrows: true }));
  expect(pressAll(['ArrowDown', 'ArrowRight', 'ArrowUp', 'ArrowUp', 'ArrowUp'])).toEqual([
    'first',
    'second',
    'first',
    'field',
    'field',
  ]);
  show(opener);
  await act(() => expect.poll(getFocusedId).toBe('opener'));
});

test('a dialog opened from a menu returns the focus to where the menu was opened', async () => {
  const menu = (name: string) => createElement(Menu, { key: name, withArrows: true });
  show(opener);
  act(() => document.getElementById('opener')!.focus());
  show(opener, menu('menu'));
  press('ArrowDown');
  show(opener, menu('dialog'));
  press('ArrowDown');
  expect(getFocusedId()).toBe('first');
  show(opener);
  await act(() => expect.poll(getFocusedId).toBe('opener'));
});

test('Tab does not leave a viewer, which handles the arrow keys itself', () => {
  show(opener, createElement(Menu, { key: 'viewer', withArrows: false }));
  press('Tab', true);
  expect(getFocusedId()).toBe('field');
  expect(pressAll(['Tab', 'ArrowDown'])).toEqual(['first', 'first']);
});

test('nothing below a modal window gets the focus', () => {
  show(opener, modal('dialog', createElement(Pressable, { id: 'inside' })));
  expect(document.activeElement!.getAttribute('role')).toBe('dialog');
  act(() => document.getElementById('opener')!.focus());
  expect(document.activeElement!.getAttribute('role')).toBe('dialog');
});
