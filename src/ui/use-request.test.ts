import { act, createElement } from 'react';
import { createRoot } from 'test-renderer';
import { expect, test, vi } from 'vitest';
import { AccountChangedError } from '@/core/current-account';
import { useRequest } from './use-request';

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);

let form!: ReturnType<typeof useRequest>;
function Form() {
  form = useRequest();
  return null;
}
const open = () => act(async () => createRoot().render(createElement(Form)));

test('two taps before the next frame send one request', async () => {
  await open();
  let respond = () => {};
  const request = vi.fn(() => new Promise<void>((resolve) => (respond = resolve)));
  const { run } = form;
  let results: Promise<boolean>[] = [];
  await act(async () => {
    results = [run(request, 'failed', 'first row'), run(request, 'failed', 'second row')];
  });
  expect(form).toMatchObject({ isBusy: true, busyWith: 'first row' });
  await act(async () => respond());
  expect(await Promise.all(results)).toEqual([true, false]);
  expect(request).toHaveBeenCalledOnce();
  expect(form).toMatchObject({ isBusy: false, busyWith: null, error: null });
});

test.each([
  ['a text', new Error(), 'Не удалось', 'Не удалось'],
  ['the reason', new Error('занято'), (reason: unknown) => (reason as Error).message, 'занято'],
  ['nothing after a sign-out', new AccountChangedError(), 'Не удалось', null],
])('a failure is reported by %s, and the next attempt clears it', async (_name, reason, failure, message) => {
  await open();
  await act(async () => expect(await form.run(() => Promise.reject(reason), failure)).toBe(false));
  expect(form).toMatchObject({ isBusy: false, error: message });
  await act(async () => expect(await form.run(async () => {}, failure)).toBe(true));
  expect(form.error).toBeNull();
});
