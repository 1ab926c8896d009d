import { expect, test, vi } from 'vitest';
import type { PasswordKdf } from '@/crypto/password-keys';
import { getAuthErrorMessage } from '@/features/auth/account-errors';
import { authService } from './auth-service';

test('a changed password whose answer was lost is not called wrong', async () => {
  let account: { kdf: PasswordKdf; loginKey: string } | null = null;
  let isLost = true;
  vi.stubGlobal('fetch', async (url: string, { body }: RequestInit) => {
    const asked = JSON.parse(String(body));
    if (url.endsWith('/auth/prelogin')) return Response.json({ kdf: account?.kdf ?? null });
    if (url.endsWith('/auth/login')) {
      return asked.loginKey === account?.loginKey
        ? Response.json({ accessToken: 'a', refreshToken: 'b', user: { id: 'anna' } })
        : Response.json({}, { status: 401 });
    }
    const isRight = account
      ? asked.currentLoginKey === account.loginKey
      : asked.currentPassword === 'old password';
    if (!isRight) return Response.json({}, { status: 400 });
    account = { kdf: asked.newKdf, loginKey: asked.newLoginKey };
    if (isLost) throw new TypeError('Network request failed');
    return Response.json({});
  });
  const change = () =>
    authService
      .changePassword({ currentPassword: 'old password', newPassword: 'new password' }, 'anna@example.com')
      .then(() => 'Пароль изменён')
      .catch((error) => getAuthErrorMessage(error, 'changePassword'));
  const first = await change();
  isLost = false;
  expect([first, await change()]).toEqual([first, 'Пароль изменён']);
});
