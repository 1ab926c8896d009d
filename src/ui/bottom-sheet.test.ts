// @vitest-environment jsdom
import { act, createElement } from 'react';
import { Pressable, View } from 'react-native';
import { beforeEach, expect, test, vi } from 'vitest';
import { openPage } from '../../tests/helpers/page';
import { SheetModal } from './bottom-sheet';
import { useSheetDismiss } from './sheet-dismiss';

vi.mock('react-native-reanimated', async () => (await import('../../tests/helpers/animations')).animations);
vi.mock('react-native-worklets', async () => (await import('../../tests/helpers/animations')).worklets);
vi.mock('react-native-safe-area-context', () => import('../../tests/helpers/safe-area'));
vi.mock('react-native-gesture-handler', async () => ({
  GestureHandlerRootView: (await import('react-native')).View,
}));
vi.mock('expo-linear-gradient', () => ({}));
vi.mock('./theme/platform-theme', () => ({}));
vi.mock('./wide-layout', () => ({}));
vi.mock('./back-press', () => import('./back-press.web'));

const { show } = openPage();
const after = (ms: number) => act(() => vi.advanceTimersByTime(ms));

beforeEach(() => {
  vi.useFakeTimers();
});

test('a closed sheet disappears once it has slid out, and stays if it is reopened before', () => {
  const render = (visible: boolean) => {
    const children = createElement(View, { id: 'sheet' });
    show(createElement(SheetModal, { visible, onRequestClose() {}, children }));
  };
  const sheet = () => document.getElementById('sheet');

  render(false);
  expect(sheet()).toBeNull();
  render(true);
  const openedSheet = sheet();
  render(false);
  after(150);
  render(true);
  after(1000);
  expect(openedSheet).not.toBeNull();
  expect(sheet()).toBe(openedSheet);
  render(false);
  after(199);
  expect(sheet()).toBe(openedSheet);
  after(1);
  expect(sheet()).toBeNull();
});

const onClosed = vi.fn();

function DismissibleSheet() {
  const { close } = useSheetDismiss(true, onClosed);
  return createElement(Pressable, { id: 'beside', onPress: close });
}

test('a sheet dismissed by two taps calls its owner once, after it has closed', () => {
  show(createElement(DismissibleSheet));
  after(260);
  const tap = () => act(() => document.getElementById('beside')!.click());
  tap();
  after(100);
  tap();
  after(199);
  expect(onClosed).not.toHaveBeenCalled();
  after(1000);
  expect(onClosed).toHaveBeenCalledOnce();
});
