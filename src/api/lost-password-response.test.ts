import { expect, test, vi } from 'vitest';
import type { PasswordKdf } from '@/crypto/password-keys';
import { getAuthErrorMessage } from '@/features/auth/account-errors';
import { authService } from './auth-service';

test('retrying a password change after a lost response still accepts the old password', async () => {
  let account: { kdf: PasswordKdf; loginKey: string } | null = null;
  let isResponseLost = true;
  vi.stubGlobal('fetch', async (url: string, { body }: RequestInit) => {
    const requestBody = JSON.parse(String(body));
    if (url.endsWith('/auth/prelogin')) return Response.json({ kdf: account?.kdf ?? null });
    if (url.endsWith('/auth/login')) {
      return requestBody.loginKey === account?.loginKey
        ? Response.json({ accessToken: 'a', refreshToken: 'b', user: { id: 'anna' } })
        : Response.json({}, { status: 401 });
    }
    const isPasswordCorrect = account
      ? requestBody.currentLoginKey === account.loginKey
      : requestBody.currentPassword === 'old password';
    if (!isPasswordCorrect) return Response.json({}, { status: 400 });
    account = { kdf: requestBody.newKdf, loginKey: requestBody.newLoginKey };
    if (isResponseLost) throw new TypeError('Network request failed');
    return Response.json({});
  });
  const change = (currentPassword: string) =>
    authService
      .changePassword({ currentPassword, newPassword: 'new password' }, 'anna@example.com')
      .then(() => 'Пароль изменён')
      .catch((error) => getAuthErrorMessage(error, 'changePassword'));
  expect(await change('old password')).toMatch('Проблема с сетью');
  isResponseLost = false;
  expect(await change('a guess')).toBe('Текущий пароль указан неверно');
  expect(await change('old password')).toBe('Пароль изменён');
});

test('a password reset does not count as refused while it is unknown whether it succeeded', async () => {
  let isOnline = true;
  vi.stubGlobal('fetch', async (url: string) => {
    if (!isOnline) throw new TypeError('Network request failed');
    if (url.endsWith('/auth/prelogin')) return Response.json({ kdf: null });
    isOnline = false;
    return Response.json({}, { status: 400 });
  });
  const reset = authService.resetPassword({ email: 'anna@example.com', newPassword: 'new password' });
  await expect(reset).rejects.toThrow('Network request failed');
});
