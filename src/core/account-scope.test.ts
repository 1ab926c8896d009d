import { expect, test, vi } from 'vitest';
import {
  onAccountScopeChange,
  sanitizeAccountScope,
  setActiveAccountScope,
  waitForAccountScope,
} from './account-scope';

test('a task that waits for an account receives the first one, and listeners are notified of every change', async () => {
  const listener = vi.fn();
  const unsubscribe = onAccountScopeChange(listener);
  const nextScope = waitForAccountScope();
  for (const scope of [null, 'a', 'a', null, 'b']) setActiveAccountScope(scope);
  expect(await nextScope).toBe('a');
  expect(listener.mock.calls).toEqual([['a'], [null], ['b']]);
  unsubscribe();
});

test('an account id becomes a safe file name', () => {
  expect(sanitizeAccountScope('a.b@c d_e-1')).toBe('a_b_c_d_e-1');
});
