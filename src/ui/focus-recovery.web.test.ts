// @vitest-environment jsdom
import { act, type ComponentRef, createElement, type ReactNode, useRef } from 'react';
import { Pressable, TextInput, View } from 'react-native';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { openPage } from '../../tests/helpers/page';
import { useFocusFallback, useFocusRecovery } from './focus-recovery.web';
import { inertRef } from './inert-ref.web';

vi.mock('./pointer.web', () => ({ isMouseDevice: () => true }));

const { show } = openPage();
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function Page({ children }: { children: ReactNode }) {
  useFocusRecovery();
  return children;
}

/** The field at the end receives a focus that is lost inside. */
function Chat({ children }: { children?: ReactNode }) {
  const layer = useRef<ComponentRef<typeof View>>(null);
  const field = useRef<ComponentRef<typeof TextInput>>(null);
  useFocusFallback(layer, () => {
    field.current?.focus();
    return true;
  });
  return createElement(
    View,
    { ref: layer },
    children,
    createElement(TextInput, { ref: field, id: 'composer' }),
  );
}

const button = (id: string, disabled = false) =>
  createElement(Pressable, { key: id, id, role: 'button', disabled });
const row = (id: string) => createElement(View, { key: id }, button(id), button(`${id} menu`));
const list = (...ids: string[]) => createElement(View, { key: ids[0] }, ids.map(row));
const page = (...nodes: ReactNode[]) => createElement(Page, null, ...nodes);
const dialog = (...nodes: ReactNode[]) =>
  createElement(View, { key: 'dialog', id: 'dialog', tabIndex: -1, 'aria-modal': true }, ...nodes);
const chat = (...nodes: ReactNode[]) => createElement(Chat, { key: 'chat' }, ...nodes);

test.each([
  ['a row', 'c', { before: page(list('a', 'b', 'c')), focused: 'b menu', after: page(list('a', 'c')) }],
  [
    'the last row',
    'add',
    { before: page(button('add'), list('a', 'b')), focused: 'b', after: page(button('add'), list('a')) },
  ],
  [
    'a page above',
    'add',
    { before: page(list('add', 'b'), list('c')), focused: 'c', after: page(list('add', 'b')) },
  ],
  [
    'a message',
    'composer',
    {
      before: page(button('other'), chat(list('a', 'b'))),
      focused: 'a menu',
      after: page(button('other'), chat(list('b'))),
    },
  ],
  [
    'a message below a dialog',
    'dialog',
    { before: page(chat(list('a', 'b'))), focused: 'a', after: page(chat(list('b')), dialog(button('yes'))) },
  ],
  [
    'a button of a dialog',
    'b',
    { before: page(chat(), dialog(list('a', 'b'))), focused: 'a', after: page(chat(), dialog(list('b'))) },
  ],
])('after the removal of %s, "%s" has the focus', async (_, expected, { before, focused, after }) => {
  show(before);
  // Where there is an "add" button, it had the focus before.
  for (const id of ['add', focused]) act(() => document.getElementById(id)?.focus());
  show(after);
  await act(() => vi.runAllTimersAsync());
  expect(document.activeElement?.id).toBe(expected);
});

test('when a field disappears while the user is typing, the next key does not press a button', async () => {
  show(page(createElement(TextInput, { key: 'field', id: 'field' }), button('mute')));
  const field = document.getElementById('field')!;
  act(() => field.focus());
  field.dispatchEvent(new KeyboardEvent('keydown', { key: 'a', bubbles: true }));
  show(page(button('mute')));
  await act(() => vi.runAllTimersAsync());
  expect(document.activeElement).toBe(document.body);
});

test('a user who has left a button is not brought back to it when it disappears', async () => {
  show(page(list('a', 'b')));
  act(() => document.getElementById('a')!.focus());
  act(() => document.getElementById('a')!.blur());
  await act(() => vi.runAllTimersAsync());
  show(page(list('b')));
  await act(() => vi.runAllTimersAsync());
  expect(document.activeElement).toBe(document.body);
});

test('a dialog that closes automatically does not return the focus to a field that the user had left', async () => {
  const field = createElement(TextInput, { key: 'field', id: 'field' });
  show(page(field));
  act(() => document.getElementById('field')!.focus());
  act(() => document.getElementById('field')!.blur());
  await act(() => vi.runAllTimersAsync());
  show(page(field, dialog()));
  act(() => document.getElementById('dialog')!.focus());
  show(page(field));
  await act(() => vi.runAllTimersAsync());
  expect(document.activeElement).toBe(document.body);
});

test('returning from a page that covered another one restores the focus', async () => {
  const settings = (isCovered: boolean) =>
    createElement(View, { key: 'settings', ref: inertRef(isCovered) }, button('sounds'));
  show(page(settings(false)));
  act(() => document.getElementById('sounds')!.focus());
  show(page(settings(true), button('back')));
  act(() => document.getElementById('sounds')!.blur()); // as browsers do
  await act(() => vi.runAllTimersAsync());
  act(() => document.getElementById('back')!.focus());
  show(page(settings(false)));
  await act(() => vi.runAllTimersAsync());
  expect(document.activeElement?.id).toBe('sounds');
});

test('a button that is disabled during its request gets the focus back afterwards', async () => {
  show(page(button('save'), button('cancel')));
  act(() => document.getElementById('save')!.focus());
  show(page(button('save', true), button('cancel')));
  act(() => document.getElementById('save')!.blur()); // as browsers do
  await act(() => vi.runAllTimersAsync());
  show(page(button('save'), button('cancel')));
  await act(() => vi.runAllTimersAsync());
  expect(document.activeElement?.id).toBe('save');
});
