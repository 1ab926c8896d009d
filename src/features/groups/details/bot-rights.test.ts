import { expect, test } from 'vitest';
import type { ConversationMember } from '@/model/types/chats';
import { initialBotRights } from './bot-rights';

test.each([
  [{ role: 'ADMIN', botAdminRights: [] }, 0],
  [{ role: 'ADMIN' }, 6],
  [{ role: 'MEMBER', botRequestedAdminRights: { group: ['pin_messages'], channel: [] } }, 1],
  [{ role: 'MEMBER', botRequestedAdminRights: { group: [], channel: [] } }, 6],
])('a bot with %j initially has %d of the 6 group rights selected', (bot, count) => {
  expect(initialBotRights(bot as unknown as ConversationMember, /* isChannel */ false)).toHaveLength(count);
});
