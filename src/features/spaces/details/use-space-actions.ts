import { getSystemStream } from '@/api/conversations-api';
import { revokeSpaceJoinRequest } from '@/api/space-invites-api';
import { inviteSpaceMember, updateSpacePrefs } from '@/api/spaces-api';
import { useMemberActions } from '@/features/communities/members/use-member-actions';
import { openChatScreen } from '@/features/navigation/open-chat';
import type { Space, SpaceJoinRequest, SpacePrefs } from '@/model/types/spaces';
import { useConversationListStore } from '@/store/conversation-list-store';
import { useSpacesStore } from '@/store/spaces-store';
import { createSpaceCommunity } from './space-community';
import { useSpacePagesStore } from './space-pages-store';

/** Actions on the pages of a space, including those on its members. */
export function useSpaceActions(space: Space) {
  const spaceId = space.id;
  const actions = useMemberActions(createSpaceCommunity(space));
  const pages = () => useSpacePagesStore.getState();
  const change = (failure: string, send: () => Promise<unknown>, id?: string) =>
    actions.run(() => pages().change(spaceId, send), failure, id);

  return {
    ...actions,
    resend: ({ id, inviteeUserId }: SpaceJoinRequest) =>
      change(
        'Не удалось отправить повторное приглашение',
        async () => {
          await inviteSpaceMember(spaceId, inviteeUserId);
          void pages().load(spaceId); // starts after this change has finished
        },
        id,
      ),
    revoke: ({ id }: SpaceJoinRequest) =>
      change(
        'Не удалось отозвать приглашение',
        async () => {
          await revokeSpaceJoinRequest(id);
          pages().updatePage(spaceId, ({ invitations }) => ({
            invitations: invitations.filter((invitation) => invitation.id !== id),
          }));
          void pages().load(spaceId); // shows the person as a member if they had already accepted
        },
        id,
      ),
    openNotices: () =>
      actions.run(async () => {
        const noticesChat = useConversationListStore
          .getState()
          .conversations.find((chat) => chat.type === 'system' && chat.spaceId === spaceId);
        await openChatScreen(
          noticesChat?.conversationId ?? (async () => (await getSystemStream(spaceId)).id),
        );
      }, 'Не удалось открыть уведомления'),
    changePrefs: (prefs: SpacePrefs, changes: Partial<Space>) =>
      change('Не удалось изменить уведомления', async () => {
        pages().updatePage(spaceId, ({ space }) => ({ space: { ...space, ...changes } }));
        await updateSpacePrefs(spaceId, prefs);
        void useSpacesStore.getState().refresh();
      }),
  };
}

export type SpaceActions = ReturnType<typeof useSpaceActions>;
