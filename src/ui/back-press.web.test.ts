// @vitest-environment jsdom
import { act, createElement, type ReactNode } from 'react';
// @ts-expect-error It comes without types.
import { createRoot } from 'react-dom/client';
import { Modal } from 'react-native';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { useEscapeKey } from './back-press.web';

vi.mock('react-native', () => import('react-native-web' as string));

let root: { render(node: ReactNode): void; unmount(): void };
const left: string[] = [];

beforeEach(() => {
  Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });
  root = createRoot(document.body.appendChild(document.createElement('div')));
  left.length = 0;
});
afterEach(() => act(() => root.unmount()));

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

const show = (...open: ReactNode[]) => act(() => root.render(open));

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
