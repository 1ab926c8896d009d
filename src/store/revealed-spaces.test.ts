import { expect, test, vi } from 'vitest';
import { setActiveAccountScope } from '@/core/account-scope';
import { listLocalConversationIds, upsertLocalConversations } from '@/storage/conversations';
import * as removedSpaces from '@/storage/removed-spaces';
import { listLocalSpaces, upsertLocalSpaces } from '@/storage/spaces';
import { chat, signInNewUser, space } from '@/storage/test-fixtures';
import {
  forgetRevealedSpaces,
  isWithheldSpace,
  rememberRevealedSpaces,
  removeRevealedSpaces,
} from './revealed-spaces';

/** Reveals one of two spaces, and starts the app again. */
async function revealAndRestart() {
  const person = signInNewUser();
  await upsertLocalSpaces([space('shown'), space('revealed')]);
  await upsertLocalConversations([
    chat({ conversationId: 'stays', spaceId: 'shown' }),
    chat({ conversationId: 'goes', spaceId: 'revealed' }),
  ]);
  await rememberRevealedSpaces(['revealed']);

  signInNewUser();
  setActiveAccountScope(person); // as after a restart
}

test('spaces revealed by the code word are gone after a restart, even offline', async () => {
  await revealAndRestart();
  await removeRevealedSpaces();
  expect((await listLocalSpaces()).map(({ id }) => id)).toEqual(['shown']);
  expect([...(await listLocalConversationIds())]).toEqual(['stays']);
  expect(isWithheldSpace('revealed')).toBe(true);
});

test('revealed spaces are not forgotten before they are removed from the device', async () => {
  await revealAndRestart();
  void removeRevealedSpaces();
  await forgetRevealedSpaces(); // the server is faster
  expect([...(await listLocalConversationIds())]).toEqual(['stays']);
});

test('revealed spaces are not forgotten if removing them has failed', async () => {
  await revealAndRestart();
  vi.spyOn(removedSpaces, 'deleteRemovedChats').mockRejectedValueOnce(new Error('the device is full'));
  await expect(removeRevealedSpaces()).rejects.toThrow();
  await forgetRevealedSpaces();
  expect([...(await listLocalConversationIds())]).toEqual(['stays']);
});
