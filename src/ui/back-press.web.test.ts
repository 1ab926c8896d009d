// @vitest-environment jsdom
import { act, type ComponentRef, createElement, type ReactNode, useRef } from 'react';
import { Modal, Pressable, View } from 'react-native';
import { expect, test, vi } from 'vitest';
import { openPage } from '../../tests/helpers/page';
import { useEscapeKey, useLayerFocus, useLayerKeys } from './back-press.web';

vi.mock('react-native', () => import('react-native-web' as string));

const { show } = openPage();
const left: string[] = [];

const leave = (name: string) => () => {
  left.push(name);
};

function Layer({ name, children }: { name: string; children?: ReactNode }) {
  useEscapeKey(true, leave(name));
  return children;
}

const layer = (name: string, children?: ReactNode) => createElement(Layer, { key: name, name }, children);
const modal = (name: string, children?: ReactNode) =>
  createElement(Modal, { key: name, onRequestClose: leave(name) }, children);

function press(key: string, shiftKey = false) {
  for (const type of ['keydown', 'keyup']) {
    act(() => {
      document.activeElement!.dispatchEvent(new KeyboardEvent(type, { key, shiftKey, bubbles: true }));
    });
  }
}

test('Escape closes what lies on top, and only that', () => {
  const page = layer('page');
  show(page);
  show(page, layer('menu'));
  press('Escape');
  show(page, modal('dialog'));
  press('Escape');
  show(page, modal('dialog', layer('menu in the dialog')));
  press('Escape');
  show(page, modal('dialog'));
  press('Escape');
  show(page);
  press('Escape');
  expect(left).toEqual(['menu', 'dialog', 'menu in the dialog', 'dialog', 'page']);
});

function Menu() {
  const menu = useRef<ComponentRef<typeof View>>(null);
  useLayerFocus(menu);
  useLayerKeys(menu);
  const items = ['first', 'second', 'last'].map((id) => createElement(Pressable, { key: id, id }));
  return createElement(View, { ref: menu, tabIndex: -1 }, items);
}

test('the keys go round a menu, and the focus comes back when it closes', async () => {
  const opener = createElement(Pressable, { key: 'opener', id: 'opener' });
  show(opener);
  act(() => document.getElementById('opener')!.focus());
  show(opener, createElement(Menu, { key: 'menu' }));
  const visited = ['ArrowDown', 'Tab', 'ArrowDown', 'Tab', 'ArrowUp'].map((key) => {
    press(key);
    return document.activeElement!.id;
  });
  expect(visited).toEqual(['first', 'second', 'last', 'first', 'last']);
  press('Tab', true);
  expect(document.activeElement!.id).toBe('second');
  show(opener);
  await act(() => expect.poll(() => document.activeElement!.id).toBe('opener'));
});
