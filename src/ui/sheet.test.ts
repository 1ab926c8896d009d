// @vitest-environment jsdom
import { act, createElement } from 'react';
import { beforeEach, expect, test, vi } from 'vitest';
import { openPage } from '../../tests/helpers/page';
import { Sheet, type SheetProps } from './sheet';

vi.mock('react-native-reanimated', async () => (await import('../../tests/helpers/animations')).animations);
vi.mock('react-native-worklets', async () => (await import('../../tests/helpers/animations')).worklets);
vi.mock('react-native-safe-area-context', () => import('../../tests/helpers/safe-area'));
vi.mock('react-native-gesture-handler', async () => ({
  GestureHandlerRootView: (await import('react-native')).View,
}));
vi.mock('react-native-keyboard-controller', async () => ({
  KeyboardAvoidingView: (await import('react-native')).View,
}));
vi.mock('@expo/vector-icons/Feather', () => ({ default: () => null }));
vi.mock('./theme/platform-theme', () => ({}));
vi.mock('./back-press', () => import('./back-press.web'));
vi.mock('./modal-window', () => import('./modal-window.web'));

const { show } = openPage();
const onClosed = vi.fn();
const after = (ms: number) => act(() => vi.advanceTimersByTime(ms));
const sheet = () => document.querySelector('[role=dialog][aria-label="Контакт"]');
const pressOutside = () => act(() => document.querySelector<HTMLElement>('[aria-label="Закрыть"]')!.click());
const render = (props: Partial<SheetProps> = {}) =>
  show(createElement(Sheet, { title: 'Контакт', onClosed, ...props } as SheetProps));

beforeEach(() => {
  vi.useFakeTimers();
  onClosed.mockClear();
});

test('a sheet dismissed by a tap outside calls its owner once it has slid out', () => {
  render();
  after(260);
  pressOutside();
  after(199);
  expect(onClosed).not.toHaveBeenCalled();
  expect(sheet()).not.toBeNull();
  after(1);
  expect(onClosed).toHaveBeenCalledOnce();
  expect(sheet()).toBeNull();
});

test('a sheet closed by its owner slides out, and stays if it is reopened on the way', () => {
  render({ visible: false });
  expect(sheet()).toBeNull();
  render({ visible: true });
  after(260);
  render({ visible: false });
  after(100);
  render({ visible: true });
  after(1000);
  expect(sheet()).not.toBeNull();
  render({ visible: false });
  after(200);
  expect(sheet()).toBeNull();
  expect(onClosed).not.toHaveBeenCalled();
});

test('a sheet that opens right after its screen has appeared stays open', async () => {
  render({ visible: false });
  render({ visible: true });
  await act(async () => {});
  expect(sheet()).not.toBeNull();
});

test('a sheet stays open as long as `canClose` returns false', () => {
  render({ canClose: () => false });
  after(260);
  pressOutside();
  after(1000);
  expect(sheet()).not.toBeNull();
  expect(onClosed).not.toHaveBeenCalled();
});
