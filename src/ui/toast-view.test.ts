// @vitest-environment jsdom
import { act, createElement } from 'react';
import { expect, test, vi } from 'vitest';
import { useMediaToastStore } from '@/store/media-toast-store';
import { openPage } from '../../tests/helpers/page';
import { MediaToast } from './toast-view';

vi.mock('react-native-reanimated', async () => (await import('../../tests/helpers/animations')).animations);
vi.mock('react-native-worklets', async () => (await import('../../tests/helpers/animations')).worklets);
vi.mock('react-native-safe-area-context', () => import('../../tests/helpers/safe-area'));
vi.mock('./theme/platform-theme', () => ({}));

const { show } = openPage();

test('a toast is visible for 2.4 seconds, also if it replaces another one', () => {
  vi.useFakeTimers();
  show(createElement(MediaToast, { isLocked: false }));
  const toast = (text: string) => act(() => useMediaToastStore.getState().show(text));
  const after = (ms: number) => {
    act(() => vi.advanceTimersByTime(ms));
    return document.body.textContent;
  };

  toast('Скопировано');
  expect(after(1000)).toBe('Скопировано');
  toast('Сохранено');
  toast('Сохранено'); // repeating it does not prolong it
  expect(after(2300)).toBe('Сохранено');
  toast('Отправлено'); // while the previous one fades out
  expect(after(2399)).toBe('Отправлено');
  expect(after(1)).toBe('');
  toast('Отправлено');
  expect(after(0)).toBe('Отправлено');
  show(createElement(MediaToast, { isLocked: true }));
  expect(after(0)).toBe('');
});
