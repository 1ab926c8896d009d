import { expect, test } from 'vitest';
import type { ConversationDetail } from '@/model/types/chats';
import { useAppAlertStore } from '@/store/alert-store';
import { confirmLeaveGroup } from './leave-confirmations';

test.each([
  ['OWNER', /^Право владельца перейдёт/],
  ['ADMIN', /^Вы перестанете получать сообщения/],
  ['MEMBER', /^Вы перестанете получать сообщения/],
])('the confirmation for a leaving %s matches %s', (myRole, consequence) => {
  confirmLeaveGroup({ id: 'group', isChannel: false, myRole } as ConversationDetail, () => {});
  expect(useAppAlertStore.getState().queue.at(-1)!.message).toMatch(consequence);
});
