import { beforeEach, expect, test, vi } from 'vitest';
import { ApiError } from '@/session/api-client';
import { createSecretChange, type SecretKind } from './secret-change';
import { codeConfirmError, codeRequestError } from './secret-errors';

const notes = new Map<string, string>();
vi.stubGlobal('sessionStorage', {
  getItem: (key: string) => notes.get(key) ?? null,
  setItem: (key: string, text: string) => notes.set(key, text),
  removeItem: (key: string) => notes.delete(key),
});
beforeEach(() => notes.clear());

function open(others: Partial<SecretKind> = {}) {
  let requests = 0;
  const kind = {
    codeRequestKey: 'phrase-code',
    minLength: 8,
    normalize: (text: string) => text,
    mismatchText: 'Фразы не совпадают',
    requestCode: vi.fn(async () => ({ requestId: `request ${++requests}`, email: 'a@example.com' })),
    requestError: codeRequestError,
    save: vi.fn(async () => {}),
    saveError: codeConfirmError,
    onSaved: vi.fn(),
    ...others,
  } satisfies SecretKind;
  return { kind, change: createSecretChange(kind) };
}

const type = (change: ReturnType<typeof open>['change'], text: string, repeat = text) =>
  change.getState().setTexts({ text, repeat });

test.each([
  ['1234567', '1234567', 'Не меньше 8 символов'],
  ['12345678', '12345679', 'Фразы не совпадают'],
  ['        ', '        ', null],
])('the secret %o repeated as %o gives the error %s', async (text, repeat, error) => {
  const { kind, change } = open();
  type(change, text, repeat);
  await change.getState().requestCode('save');
  expect(change.getState().error).toBe(error);
  expect(kind.requestCode).toHaveBeenCalledTimes(error ? 0 : 1);
});

test('the phrase for which the code was requested is saved, whatever was typed since', async () => {
  const { kind, change } = open();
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

const refuse = (status: number, errorCode: string) =>
  vi.fn().mockRejectedValue(new ApiError(status, { errorCode, retryAfterSeconds: 58 }));

test('a code in transit confirms the corrected phrase, even after the sheet and the page were closed', async () => {
  const first = open();
  type(first.change, 'перваяя фраза');
  await first.change.getState().requestCode('save');
  expect([...notes.values()].join()).not.toContain('фраза');

  const requestCode = refuse(429, 'EMAIL_CODE_COOLDOWN');
  const { kind, change } = open({ requestCode });
  type(change, 'первая фраза');
  await change.getState().requestCode('save');
  expect(change.getState()).toMatchObject({ step: 'code', email: 'a@example.com', error: null });
  await change.getState().typeCode('123456');
  expect(kind.save).toHaveBeenCalledExactlyOnceWith('request 1', '123456', 'первая фраза');

  const another = open({ requestCode }).change; // the code has been used
  await another.getState().requestCode('remove');
  expect(another.getState()).toMatchObject({ step: 'entry', error: expect.stringContaining('через 58 с') });
});

test('a code that can no longer be confirmed is not reused', async () => {
  const { change } = open({ save: refuse(400, 'CODE_ATTEMPTS_EXCEEDED') });
  await change.getState().requestCode('remove');
  await change.getState().typeCode('111111');
  const next = open({ requestCode: refuse(429, 'EMAIL_CODE_COOLDOWN') }).change;
  await next.getState().requestCode('remove');
  expect(next.getState().step).toBe('entry');
});

test('a wrong code is cleared, and removing a phrase does not validate it', async () => {
  const refused = new ApiError(400, { errorCode: 'CODE_INVALID', attemptsLeft: 2 });
  const { kind, change } = open({
    save: vi.fn().mockRejectedValueOnce(refused).mockResolvedValue(undefined),
  });
  await change.getState().requestCode('remove');
  await change.getState().typeCode('111111');
  expect(change.getState()).toMatchObject({ code: '', error: 'Неверный код. Осталось попыток: 2' });
  await change.getState().typeCode('222222');
  expect(kind.save).toHaveBeenLastCalledWith('request 1', '222222', null);
  expect(kind.onSaved).toHaveBeenCalledExactlyOnceWith(null);
});

test('while a request is running, further taps and digits are ignored', async () => {
  let answer = () => {};
  const { kind, change } = open({ save: vi.fn(() => new Promise<void>((resolve) => (answer = resolve))) });
  await change.getState().requestCode('remove');
  const sending = change.getState().typeCode('123456');
  await change.getState().typeCode('654321');
  change.getState().back();
  expect(change.getState()).toMatchObject({ step: 'code', code: '123456' });
  answer();
  await sending;
  expect(kind.save).toHaveBeenCalledOnce();
});
