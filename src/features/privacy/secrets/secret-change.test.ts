import { beforeEach, expect, test, vi } from 'vitest';
import { ApiError } from '@/session/api-client';
import { createSecretChange, type SecretKind } from './secret-change';
import { codeConfirmError, codeRequestError } from './secret-errors';

const storedItems = new Map<string, string>();
vi.stubGlobal('sessionStorage', {
  getItem: (key: string) => storedItems.get(key) ?? null,
  setItem: (key: string, text: string) => storedItems.set(key, text),
  removeItem: (key: string) => storedItems.delete(key),
});
beforeEach(() => storedItems.clear());

function openSheet(overrides: Partial<SecretKind> = {}) {
  let requests = 0;
  const kind = {
    codeRequestKey: 'phrase-code',
    minLength: 8,
    normalize: (text: string) => text,
    mismatchText: 'Фразы не совпадают',
    requestCode: vi.fn(async () => ({ requestId: `request ${++requests}`, email: 'a@example.com' })),
    getRequestErrorMessage: codeRequestError,
    save: vi.fn(async () => {}),
    getSaveErrorMessage: codeConfirmError,
    onSaved: vi.fn(),
    ...overrides,
  } satisfies SecretKind;
  return { kind, change: createSecretChange(kind) };
}

const type = (change: ReturnType<typeof openSheet>['change'], text: string, repeatedText = text) =>
  change.getState().setTexts({ text, repeatedText });

test.each([
  ['1234567', '1234567', 'Не меньше 8 символов'],
  ['12345678', '12345679', 'Фразы не совпадают'],
  ['        ', '        ', null],
])('the secret %o repeated as %o gives the error %s', async (text, repeatedText, error) => {
  const { kind, change } = openSheet();
  type(change, text, repeatedText);
  await change.getState().requestCode('save');
  expect(change.getState().error).toBe(error);
  expect(kind.requestCode).toHaveBeenCalledTimes(error ? 0 : 1);
});

test('the saved phrase is the one for which the code was requested, whatever was typed later', async () => {
  const { kind, change } = openSheet();
  type(change, 'первая фраза');
  await change.getState().requestCode('save');
  await change.getState().typeCode('12');
  change.getState().back();
  type(change, 'другая');
  await change.getState().requestCode('save');
  expect(change.getState()).toMatchObject({ step: 'entry', code: '12' });
  await change.getState().typeCode('12-3 456');
  expect(kind.save).toHaveBeenCalledExactlyOnceWith('request 1', '123456', 'первая фраза');
  expect(change.getState().step).toBe('saved');
});

const rejectWith = (status: number, errorCode: string) =>
  vi.fn().mockRejectedValue(new ApiError(status, { errorCode, retryAfterSeconds: 58 }));

test('a code that was already sent confirms a corrected phrase, even after the page was reloaded', async () => {
  const first = openSheet();
  type(first.change, 'перваяя фраза');
  await first.change.getState().requestCode('save');
  expect([...storedItems.values()].join()).not.toContain('фраза');

  const requestCode = rejectWith(429, 'EMAIL_CODE_COOLDOWN');
  const { kind, change } = openSheet({ requestCode });
  type(change, 'первая фраза');
  await change.getState().requestCode('save');
  expect(change.getState()).toMatchObject({ step: 'code', email: 'a@example.com', error: null });
  await change.getState().typeCode('123456');
  expect(kind.save).toHaveBeenCalledExactlyOnceWith('request 1', '123456', 'первая фраза');

  const nextChange = openSheet({ requestCode }).change; // the code has been used
  await nextChange.getState().requestCode('remove');
  expect(nextChange.getState()).toMatchObject({
    step: 'entry',
    error: expect.stringContaining('через 58 с'),
  });
});

test('a code that can no longer be confirmed is not reused', async () => {
  const { change } = openSheet({ save: rejectWith(400, 'CODE_ATTEMPTS_EXCEEDED') });
  await change.getState().requestCode('remove');
  await change.getState().typeCode('111111');
  const next = openSheet({ requestCode: rejectWith(429, 'EMAIL_CODE_COOLDOWN') }).change;
  await next.getState().requestCode('remove');
  expect(next.getState().step).toBe('entry');
});

test('a wrong code is cleared, and removing a phrase does not validate it', async () => {
  const wrongCode = new ApiError(400, { errorCode: 'CODE_INVALID', attemptsLeft: 2 });
  const { kind, change } = openSheet({
    save: vi.fn().mockRejectedValueOnce(wrongCode).mockResolvedValue(undefined),
  });
  await change.getState().requestCode('remove');
  await change.getState().typeCode('111111');
  expect(change.getState()).toMatchObject({ code: '', error: 'Неверный код. Осталось попыток: 2' });
  await change.getState().typeCode('222222');
  expect(kind.save).toHaveBeenLastCalledWith('request 1', '222222', null);
  expect(kind.onSaved).toHaveBeenCalledExactlyOnceWith(null);
});

test('while a request is running, further taps and digits are ignored', async () => {
  let finishSaving = () => {};
  const { kind, change } = openSheet({
    save: vi.fn(() => new Promise<void>((resolve) => (finishSaving = resolve))),
  });
  await change.getState().requestCode('remove');
  const saving = change.getState().typeCode('123456');
  await change.getState().typeCode('654321');
  change.getState().back();
  expect(change.getState()).toMatchObject({ step: 'code', code: '123456' });
  finishSaving();
  await saving;
  expect(kind.save).toHaveBeenCalledOnce();
});
