import { expect, test, vi } from 'vitest';
import { recoverOwnChild } from './recover-own-child';

test('a failed registration returns the child if it succeeded after all, but never a sibling', async () => {
  const liza = { id: 'liza', username: 'liza_2014', email: 'family@example.com' };
  vi.stubGlobal('fetch', async () => Response.json({ children: [{ user: liza }] }));
  const register = (username: string) =>
    recoverOwnChild(Promise.reject(new Error('email_taken')), liza.email, username);
  await expect(register('Liza_2014')).resolves.toMatchObject({ user: liza });
  await expect(register('lev_2016')).rejects.toThrow('email_taken');
});
