// @vitest-environment jsdom
import { createElement } from 'react';
import { expect, test, vi } from 'vitest';
import type { MessageRow } from '@/model/types/timeline';
import { useThemeStore } from '@/store/theme-store';
import { openPage } from '../../../../tests/helpers/page';
import { textView } from './text';

vi.mock('react-native', () => import('react-native-web' as string));
vi.mock('@/ui/theme/host-scheme', () => ({}));
vi.mock('./text-lines', () => ({}));

const { show } = openPage();

test('a heart that has no colour of its own is seen on a dark chat', () => {
  useThemeStore.setState({ mode: 'dark' });
  const row = { renderText: '♥' } as unknown as MessageRow;
  show(createElement(textView.Body, { row, ownSide: true }));
  expect(getComputedStyle(document.querySelector('[dir=auto]')!).color).not.toBe('rgb(0, 0, 0)');
});
