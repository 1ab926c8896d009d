import { useState } from 'react';
import { getSystemStream } from '@/api/conversations-api';
import { revokeSpaceJoinRequest } from '@/api/space-invites-api';
import {
  changeSpaceMemberRole,
  inviteSpaceMember,
  removeSpaceMember,
  updateSpacePrefs,
} from '@/api/spaces-api';
import { openChatScreen, openOrDraftDirectChat } from '@/features/navigation/open-chat';
import type { MemberRole } from '@/model/types/chats';
import type { Space, SpaceJoinRequest, SpaceMember, SpacePrefs } from '@/model/types/spaces';
import { useContactsStore } from '@/store/contacts-store';
import { useConversationListStore } from '@/store/conversation-list-store';
import { useSpacesStore } from '@/store/spaces-store';
import { useSpacePagesStore } from './space-pages-store';

export function putSpaceMember(spaceId: string, member: SpaceMember) {
  useSpacePagesStore.getState().put(spaceId, ({ members }) => ({
    members: members.map((one) => (one.userId === member.userId ? member : one)),
  }));
}

/** What one does on the pages of a space. What went wrong last stands in `error`. */
export function useSpaceActions(spaceId: string) {
  /** The member whose role is being changed, or the invitation that is being sent or revoked. */
  const [busyId, setBusyId] = useState<string | null>(null);
  const [error, setError] = useState<string | null>(null);
  const pages = () => useSpacePagesStore.getState();

  const orTell = async (text: string, act: () => Promise<unknown>) => {
    setError(null);
    await act().catch(() => setError(text));
  };
  const change = (text: string, act: () => Promise<unknown>) =>
    orTell(text, () => pages().change(spaceId, act));
  const changeBusy = async (id: string, text: string, act: () => Promise<unknown>) => {
    setBusyId(id);
    await change(text, act);
    setBusyId(null);
  };

  return {
    ...{ busyId, error, setError },
    changeRole: ({ userId }: SpaceMember, role: MemberRole) =>
      changeBusy(userId, 'Не удалось изменить роль участника', async () =>
        putSpaceMember(spaceId, await changeSpaceMemberRole(spaceId, userId, role)),
      ),
    remove: (userId: string) =>
      change('Не удалось удалить участника', async () => {
        await removeSpaceMember(spaceId, userId);
        pages().put(spaceId, ({ members }) => ({ members: members.filter((one) => one.userId !== userId) }));
      }),
    resend: ({ id, inviteeUserId }: SpaceJoinRequest) =>
      changeBusy(id, 'Не удалось отправить повторное приглашение', async () => {
        await inviteSpaceMember(spaceId, inviteeUserId);
        void pages().load(spaceId); // begins when this change has ended
      }),
    revoke: ({ id }: SpaceJoinRequest) =>
      changeBusy(id, 'Не удалось отозвать приглашение', async () => {
        await revokeSpaceJoinRequest(id);
        pages().put(spaceId, ({ invitations }) => ({
          invitations: invitations.filter((one) => one.id !== id),
        }));
      }),
    write: ({ userId }: SpaceMember) =>
      orTell('Не удалось открыть чат', () => openOrDraftDirectChat(userId, spaceId)),
    addContact: ({ userId }: SpaceMember) =>
      orTell('Не удалось выполнить действие', () => useContactsStore.getState().add(userId)),
    openNotices: () =>
      orTell('Не удалось открыть уведомления', async () => {
        const known = useConversationListStore
          .getState()
          .conversations.find((chat) => chat.type === 'system' && chat.spaceId === spaceId);
        await openChatScreen(known?.conversationId ?? (await getSystemStream(spaceId)).id);
      }),
    changePrefs: (prefs: SpacePrefs, shown: Partial<Space>) =>
      change('Не удалось изменить уведомления', async () => {
        pages().put(spaceId, ({ space }) => ({ space: { ...space, ...shown } }));
        await updateSpacePrefs(spaceId, prefs);
        void useSpacesStore.getState().refresh();
      }),
  };
}

export type SpaceActions = ReturnType<typeof useSpaceActions>;
