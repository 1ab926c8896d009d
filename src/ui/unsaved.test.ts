// @vitest-environment jsdom
import { createElement } from 'react';
import { expect, test, vi } from 'vitest';
import { hasUnsavedWork } from '@/store/unsaved-work';
import { openPage } from '../../tests/helpers/page';
import { useUnsavedScreen } from './unsaved';

vi.mock('react-native', () => import('react-native-web' as string));
vi.mock('expo-router', () => ({ usePreventRemove: () => () => {} }));

const { show } = openPage();

function Form({ isBegun }: { isBegun: boolean }) {
  useUnsavedScreen(isBegun);
  return null;
}

test('the page does not go unasked while a form is half filled', () => {
  show(createElement(Form, { isBegun: false }));
  expect(hasUnsavedWork()).toBe(false);
  show(createElement(Form, { isBegun: true }));
  expect(hasUnsavedWork()).toBe(true);
  show();
  expect(hasUnsavedWork()).toBe(false);
});
