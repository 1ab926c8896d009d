// @vitest-environment jsdom
import { createElement } from 'react';
import { TextInput } from 'react-native';
import { expect, test, vi } from 'vitest';
import { openPage } from '../../tests/helpers/page';
import { DetailPopupFrame } from './detail-popup-frame';

const window = vi.hoisted(() => ({ width: 599 }));
vi.mock('react-native-safe-area-context', () => import('../../tests/helpers/safe-area'));
vi.mock('expo-router', () => ({ useIsFocused: () => true }));
vi.mock('./back-button', () => ({ BackButton: () => null, useGoBack: () => () => {} }));
vi.mock('./theme/platform-theme', () => ({}));
vi.mock('./wide-layout', () => ({ useDetailPopupLayout: () => window.width >= 600 }));

const { show } = openPage();

test('typed text survives the change to a card and back', () => {
  const renderAt = (width: number) => {
    window.width = width;
    const children = createElement(TextInput);
    show(createElement(DetailPopupFrame, { title: 'Новая группа', children }));
    return document.querySelector('input')!;
  };
  const field = renderAt(599);
  expect(document.querySelector('[role=dialog]')).toBeNull();
  expect(renderAt(600)).toBe(field);
  expect(document.querySelector('[role=dialog]')?.textContent).toBe('Новая группа');
  expect(renderAt(599)).toBe(field);
});
