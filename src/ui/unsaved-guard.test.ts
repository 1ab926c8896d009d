// @vitest-environment jsdom
import { createElement } from 'react';
import { expect, test, vi } from 'vitest';
import { setOwnUserId } from '@/core/current-account';
import { useAppAlertStore } from '@/store/alert-store';
import { useHiddenChatsStore } from '@/store/hidden-chats-store';
import { hasUnsavedWork } from '@/store/unsaved-work';
import { openPage } from '../../tests/helpers/page';
import { useUnsavedScreenGuard } from './unsaved-guard';

const { usePreventRemove, isFocused, router } = vi.hoisted(() => ({
  usePreventRemove: vi.fn(),
  isFocused: vi.fn(() => true),
  router: { back: vi.fn() },
}));
vi.mock('expo-router', () => ({ usePreventRemove, useNavigation: () => ({ isFocused }), router }));

const { show } = openPage();

function Form({ isModified }: { isModified: boolean }) {
  useUnsavedScreenGuard(isModified);
  return null;
}

test('the browser asks before leaving while a form is half filled', () => {
  show(createElement(Form, { isModified: false }));
  expect(hasUnsavedWork()).toBe(false);
  show(createElement(Form, { isModified: true }));
  expect(hasUnsavedWork()).toBe(true);
  show();
  expect(hasUnsavedWork()).toBe(false);
});

test.each([
  ['going back asks for confirmation', { type: 'GO_BACK', userId: 'me', revealed: true, asks: true }],
  ['hiding the hidden chats does not ask', { type: 'POP_TO', userId: 'me', revealed: false, asks: false }],
  ['signing out does not ask', { type: 'REPLACE', userId: null, revealed: true, asks: false }],
])('with a half-filled form, %s', (_, { type, userId, revealed, asks }) => {
  setOwnUserId(userId);
  useAppAlertStore.setState({ queue: [] });
  useHiddenChatsStore.setState({ revealed: true });
  const repeat = vi.fn();
  show(createElement(Form, { isModified: true }));
  useHiddenChatsStore.setState({ revealed });
  usePreventRemove.mock.lastCall![1]({ data: { action: { type } }, repeat });
  expect(useAppAlertStore.getState().queue).toHaveLength(asks ? 1 : 0);
  expect(repeat).toHaveBeenCalledTimes(asks ? 0 : 1);
});

test('the question disappears when the form has been saved in the meantime', () => {
  setOwnUserId('me');
  useAppAlertStore.setState({ queue: [] });
  show(createElement(Form, { isModified: true }));
  usePreventRemove.mock.lastCall![1]({ data: { action: { type: 'GO_BACK' } }, repeat() {} });
  expect(useAppAlertStore.getState().queue).toHaveLength(1);
  show();
  expect(useAppAlertStore.getState().queue).toEqual([]);
});

test('a chat above a half-filled form leads back to it instead of to the list', () => {
  setOwnUserId('me');
  useAppAlertStore.setState({ queue: [] });
  isFocused.mockReturnValueOnce(false);
  const repeat = vi.fn();
  show(createElement(Form, { isModified: true }));
  usePreventRemove.mock.lastCall![1]({ data: { action: { type: 'POP_TO' } }, repeat });
  expect(router.back).toHaveBeenCalledOnce();
  expect([useAppAlertStore.getState().queue.length, repeat.mock.calls.length]).toEqual([0, 0]);
});
