// @vitest-environment jsdom
import { act, createElement } from 'react';
import { expect, test, vi } from 'vitest';
import type { MessageRow } from '@/model/types/timeline';
import { useThemeStore } from '@/store/theme-store';
import { openPage } from '../../../../tests/helpers/page';
import { textRenderer } from './text';

vi.mock('@/ui/theme/platform-theme', () => ({}));
vi.mock('./text-lines', () => ({}));
vi.mock('@/features/emoji/noto-images', () => ({ LOCAL_NOTO_EMOJI: {} }));
vi.mock('@/ui/animated-image', () => ({ AnimatedImage: () => null }));
vi.mock('expo-image', () => ({
  Image: ({ onError }: { onError(): void }) => createElement('img', { onError }),
}));

const { show } = openPage();

const showMessage = (renderText: string) => {
  useThemeStore.setState({ mode: 'dark' });
  const row = { renderText } as unknown as MessageRow;
  show(createElement(textRenderer.Body, { row, ownSide: true }));
};
const expectVisible = () =>
  expect(getComputedStyle(document.querySelector('[dir=auto]')!).color).not.toBe('rgb(0, 0, 0)');

test('a heart without a colour of its own is visible in a dark chat', () => {
  showMessage('♥');
  expectVisible();
});

test('the text shown until an emoji image loads, or if it fails to load, is visible in a dark chat', async () => {
  showMessage('♣️');
  expectVisible();
  await act(() => import('@/features/emoji/large/emoji-message'));
  expect(document.querySelector('[dir=auto]')).toBeNull();
  act(() => void document.querySelector('img')!.dispatchEvent(new Event('error')));
  expectVisible();
});
