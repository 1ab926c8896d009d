// @vitest-environment jsdom
import { act, createElement, type ReactNode } from 'react';
import { Modal } from 'react-native';
import { expect, test, vi } from 'vitest';
import { openPage } from '../../tests/helpers/page';
import { useEscapeKey } from './back-press.web';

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

function pressEscape() {
  for (const type of ['keydown', 'keyup']) {
    act(() => {
      document.body.dispatchEvent(new KeyboardEvent(type, { key: 'Escape', bubbles: true }));
    });
  }
}

test('Escape closes what lies on top, and only that', () => {
  const page = layer('page');
  show(page);
  show(page, layer('menu'));
  pressEscape();
  show(page, modal('dialog'));
  pressEscape();
  show(page, modal('dialog', layer('menu in the dialog')));
  pressEscape();
  show(page, modal('dialog'));
  pressEscape();
  show(page);
  pressEscape();
  expect(left).toEqual(['menu', 'dialog', 'menu in the dialog', 'dialog', 'page']);
});
