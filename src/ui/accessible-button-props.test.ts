// @vitest-environment jsdom
import { act, createElement } from 'react';
import { Pressable, TextInput } from 'react-native';
import { expect, test, vi } from 'vitest';
import { openPage } from '../../tests/helpers/page';

const { show } = openPage();

/** Presses a key. Returns whether the browser's default action, such as scrolling, was prevented. */
function press(key: string): boolean {
  const [isPrevented] = ['keydown', 'keyup'].map((type) => {
    const event = new KeyboardEvent(type, { key, bubbles: true, cancelable: true });
    act(() => void document.activeElement!.dispatchEvent(event));
    return event.defaultPrevented;
  });
  return isPrevented!;
}

test.each([
  ['checkbox', true],
  ['menuitem', true],
  ['option', true],
  ['radio', true],
  ['switch', true],
  ['tab', true],
  ['link', false],
  ['article', false],
] as const)('the space bar presses a %s: %s', (role, isPressed) => {
  const onPress = vi.fn();
  show(createElement(Pressable, { role, onPress }));
  act(() => document.querySelector<HTMLElement>('[tabindex]')!.focus());
  expect(press(' ')).toBe(isPressed);
  expect(onPress).toHaveBeenCalledTimes(isPressed ? 1 : 0);
});

test.each([
  ['computers', true],
  ['phones', false],
])('on %s, a one-line field keeps the focus after Enter: %s', async (_device, isComputer) => {
  vi.stubGlobal('matchMedia', () => ({ matches: isComputer }));
  vi.useFakeTimers();
  const onSubmitEditing = vi.fn();
  show(createElement(TextInput, { onSubmitEditing }));
  const field = document.querySelector('input')!;
  act(() => field.focus());
  press('Enter');
  act(() => vi.runAllTimers());
  expect(onSubmitEditing).toHaveBeenCalledOnce();
  expect(document.activeElement === field).toBe(isComputer);
  vi.useRealTimers();
});
