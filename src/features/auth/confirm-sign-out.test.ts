import { beforeEach, expect, test, vi } from 'vitest';
import { setDecoyMode } from '@/core/current-account';
import { upsertPendingOutgoing } from '@/storage/messages';
import { signInNewUser, unsent } from '@/storage/test-fixtures';
import type { PendingOutgoingMessage } from '@/storage/types';
import { useAppAlertStore } from '@/store/alert-store';
import { confirmSignOut, SIGN_OUT_TEXTS } from './confirm-sign-out';

vi.mock('./reset-navigation', () => ({ resetNavigation() {} }));

beforeEach(() => {
  signInNewUser();
  useAppAlertStore.setState({ queue: [] });
});

test.each<[string, Partial<PendingOutgoingMessage> | null, boolean]>([
  ['no warning without unsent messages', null, false],
  ['a warning about a pending message', { sendStatus: 'pending' }, true],
  ['no warning about a rejected message, which would not be sent anyway', { sendStatus: 'failed' }, false],
])('the sign-out dialog shows %s', async (_, message, hasWarning) => {
  if (message) await upsertPendingOutgoing(unsent('a', message));
  await Promise.all([confirmSignOut(), confirmSignOut()]); // a double click opens one dialog
  const { queue } = useAppAlertStore.getState();
  expect(queue).toHaveLength(1);
  expect(queue[0]!.message).toContain(SIGN_OUT_TEXTS.message);
  expect(queue[0]!.message!.startsWith('Не все сообщения отправлены')).toBe(hasWarning);
});

test('behind the decoy PIN the sign-out dialog does not mention unsent messages', async () => {
  await upsertPendingOutgoing(unsent('a'));
  setDecoyMode(true);
  await confirmSignOut();
  expect(useAppAlertStore.getState().queue[0]!.message).toBe(SIGN_OUT_TEXTS.message);
  setDecoyMode(false);
});
