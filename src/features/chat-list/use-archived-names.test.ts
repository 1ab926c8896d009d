import { act, createElement } from 'react';
import { createRoot } from 'test-renderer';
import { expect, test, vi } from 'vitest';
import { spaceIdOf } from '@/model/spaces';
import { changeLocalConversation, upsertLocalConversations } from '@/storage/conversations';
import { chat, signInNewUser } from '@/storage/test-fixtures';
import { useConversationListStore } from '@/store/conversation-list-store';
import { useArchivedNames } from './use-archived-names';

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);

let names: string;
function Archive() {
  names = useArchivedNames(spaceIdOf(chat()));
  return null;
}

test('an archived group is listed once its name is known', async () => {
  signInNewUser();
  const archived = { type: 'group', archived: true } as const;
  await upsertLocalConversations([
    chat({ ...archived, conversationId: 'club' }),
    chat({ ...archived, conversationId: 'choir', title: 'Хор' }),
  ]);
  const { refreshFromLocal } = useConversationListStore.getState();
  await refreshFromLocal();
  await act(async () => createRoot().render(createElement(Archive)));
  await vi.waitFor(() => expect(names).toBe('Хор'));
  await changeLocalConversation('club', { decryptedTitle: 'Велоклуб', decryptedTitleVersion: 1 });
  await act(() => refreshFromLocal(['club']));
  await vi.waitFor(() => expect(names.split(', ').sort()).toEqual(['Велоклуб', 'Хор']));
});
