import { act, createElement, useEffect } from 'react';
import { createRoot } from 'test-renderer';
import { expect, test, vi } from 'vitest';
import { useEditForm } from './use-edit-form';

const releaseGuard = vi.hoisted(() => vi.fn());
const useUnsavedScreenGuard = vi.hoisted(() => vi.fn((_isActive: boolean) => releaseGuard));
vi.mock('@/ui/unsaved-guard', () => ({ useUnsavedScreenGuard }));
vi.mock('@/ui/back-button', () => ({ useGoBackIfFocused: () => () => {} }));
vi.mock('@/features/media/avatar/pick-avatar', () => ({}));
vi.mock('expo-router', () => ({ useFocusEffect: (run: () => void) => useEffect(run, [run]) }));
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);

const send = vi.fn();
let form: ReturnType<typeof useEditForm>;

function Screen() {
  form = useEditForm('group', {
    load: async () => ({ subject: {}, texts: { name: 'Поход', description: '' } }),
    loadFailure: '',
    fallbackName: '',
    send,
  });
  return null;
}

test('leaving with an edited description asks for confirmation until it is saved', async () => {
  const isGuarded = () => useUnsavedScreenGuard.mock.lastCall![0];
  const root = createRoot();
  await act(async () => root.render(createElement(Screen)));
  expect(isGuarded()).toBe(false);
  await act(async () => form.setDescription('Каждую пятницу у Марины'));
  expect(isGuarded()).toBe(true);
  const response = Promise.withResolvers();
  send.mockReturnValueOnce(response.promise);
  await act(async () => void form.save());
  expect(isGuarded()).toBe(true);
  await act(async () => response.reject(new Error('device offline')));
  expect(releaseGuard).not.toHaveBeenCalled();
  await act(() => form.save());
  expect(releaseGuard).toHaveBeenCalledOnce();
  await act(async () => root.unmount());
});
