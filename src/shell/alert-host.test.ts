// @vitest-environment jsdom
import { act, createElement } from 'react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { appAlert } from '@/store/alert-store';
import { openPage } from '../../tests/helpers/page';
import { AppAlertHost } from './alert-host';

vi.mock('react-native-safe-area-context', () => import('../../tests/helpers/safe-area'));
vi.mock('@expo/vector-icons/Feather', () => ({ default: () => null }));
vi.mock('@/ui/modal-window', () => import('@/ui/modal-window.web'));
vi.mock('@/ui/theme/platform-theme', () => ({}));

const { show } = openPage();
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test.each([
  ['on the button', 'button'],
  ['outside the card', '[role="dialog"] > div'],
])('rapid taps %s do not answer a mini app alert that has just appeared', (_, target) => {
  const publish = vi.fn();
  appAlert('Опубликовать?', undefined, [{ text: 'Да', onPress: publish }], { isFromMiniApp: true });
  show(createElement(AppAlertHost));
  const tap = () => act(() => document.querySelector<HTMLElement>(target)?.click());
  for (let taps = 0; taps < 3; taps++) {
    tap();
    act(() => void vi.advanceTimersByTime(200));
  }
  expect(publish).not.toHaveBeenCalled();
  act(() => void vi.advanceTimersByTime(1000));
  tap();
  expect(publish).toHaveBeenCalledOnce();
});
