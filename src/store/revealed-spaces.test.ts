import { expect, test } from 'vitest';
import { setActiveAccountScope } from '@/core/account-scope';
import { listLocalConversationIds, upsertLocalConversations } from '@/storage/conversations';
import { listLocalSpaces, upsertLocalSpaces } from '@/storage/spaces';
import { chat, signInNewUser, space } from '@/storage/test-fixtures';
import { isWithheldSpace, rememberRevealedSpaces, removeRevealedSpaces } from './revealed-spaces';

test('spaces revealed by the code word are gone after a restart, even offline', async () => {
  const person = signInNewUser();
  await upsertLocalSpaces([space('shown'), space('revealed')]);
  await upsertLocalConversations([
    chat({ conversationId: 'stays', spaceId: 'shown' }),
    chat({ conversationId: 'goes', spaceId: 'revealed' }),
  ]);
  await rememberRevealedSpaces(['revealed']);

  signInNewUser();
  setActiveAccountScope(person); // as after a restart
  await removeRevealedSpaces();
  expect((await listLocalSpaces()).map(({ id }) => id)).toEqual(['shown']);
  expect([...(await listLocalConversationIds())]).toEqual(['stays']);
  expect(isWithheldSpace('revealed')).toBe(true);
});
