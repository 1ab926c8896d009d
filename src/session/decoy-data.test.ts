import { beforeEach, expect, test } from 'vitest';
import * as decoy from './decoy-data';
import { getDecoyScenarioIds, SecureVaultKeys, secureVault, setDecoyScenarioIds } from './secure-vault';

beforeEach(decoy.clearDecoySelection);

const listChatIds = () => decoy.getDecoyConversationRecords().map(({ conversationId }) => conversationId);

test('a device shows the decoy chats it chose before', async () => {
  await setDecoyScenarioIds(['3', '1', 'gone']);
  await decoy.ensureDecoyScenariosSelected();
  expect(listChatIds()).toEqual(['decoy-1', 'decoy-3']);
});

test.each(['[]', '["gone"]', '{}', 'no json'])(
  'with %s stored, new chats are chosen and saved',
  async (text) => {
    await secureVault.setItem(SecureVaultKeys.decoyScenarioIds, text);
    await decoy.ensureDecoyScenariosSelected();
    expect(listChatIds().length).toBeGreaterThan(0);
    expect((await getDecoyScenarioIds())?.map((id) => `decoy-${id}`)).toEqual(listChatIds());
  },
);

test('chats and contacts contain the same people', () => {
  const contacts = decoy.getDecoyContacts().map(({ id }) => id);
  expect(decoy.getDecoyConversationRecords().map(({ participantId }) => participantId)).toEqual(contacts);
  expect(contacts.every(decoy.isDecoyConversationId)).toBe(true);
});

test.each([
  ['decoy-1', 27],
  ['decoy-2', 37],
  ['decoy-3', 42],
])('%s has six messages, the first one %i minutes old and the last one two', (conversationId, firstAge) => {
  const rows = decoy.getDecoyRows(conversationId);
  const ages = rows.map(({ createdAt }) => Math.round((Date.now() - Date.parse(createdAt)) / 60_000));
  expect(rows.map(({ sequence }) => sequence)).toEqual(['6', '5', '4', '3', '2', '1']);
  expect([ages[0], ages.at(-1)]).toEqual([2, firstAge]);
  expect(decoy.getDecoyConversationDetail(conversationId)?.participant?.id).toBe(rows.at(-1)?.senderId);
});

test('other chats are not decoy chats', () => {
  expect(decoy.getDecoyConversationDetail('decoy-9')).toBeNull();
  expect(decoy.getDecoyRows('1')).toEqual([]);
  expect([null, 1, '1'].some(decoy.isDecoyConversationId)).toBe(false);
});
