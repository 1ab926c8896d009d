import { expect, test } from 'vitest';
import { setActiveAccountScope } from '@/core/account-scope';
import { listLocalConversationIds, upsertLocalConversations } from '@/storage/conversations';
import { listLocalSpaces, upsertLocalSpaces } from '@/storage/spaces';
import { chat, signInSomebodyNew } from '@/storage/test-records';
import { isWithheldSpace, rememberRevealedSpaces, removeRevealedSpaces } from './revealed-spaces';

test('what the code word has revealed is gone with the next start, without a connection too', async () => {
  const person = signInSomebodyNew();
  const space = {
    createdAt: '',
    nameCiphertext: null,
    nameCryptoFormat: null,
    avatarRef: null,
    isLegacy: false,
    myRole: 'MEMBER',
    memberCount: 1,
    groupCount: 0,
    muted: false,
  };
  await upsertLocalSpaces(['shown', 'revealed'].map((id) => ({ ...space, id })) as never);
  await upsertLocalConversations([
    chat({ conversationId: 'stays', spaceId: 'shown' }),
    chat({ conversationId: 'goes', spaceId: 'revealed' }),
  ]);
  await rememberRevealedSpaces(['revealed']);

  signInSomebodyNew();
  setActiveAccountScope(person); // as a new start finds the device
  await removeRevealedSpaces();
  expect((await listLocalSpaces()).map(({ id }) => id)).toEqual(['shown']);
  expect([...(await listLocalConversationIds())]).toEqual(['stays']);
  expect(isWithheldSpace('revealed')).toBe(true);
});
