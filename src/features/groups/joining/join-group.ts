import { router } from 'expo-router';
import { AccountChangedError } from '@/core/current-account';
import { getJoinErrorMessage } from '@/features/communities/joining/join-error-message';
import { createNavigationCheck, openChatScreen } from '@/features/navigation/open-chat';
import type { JoinStatus } from '@/model/types/groups';
import { useConversationListStore } from '@/store/conversation-list-store';
import { toast } from '@/store/toast';
import { GROUP_NOT_FOUND_TEXTS, JOIN_FAILED_TEXTS } from './join-texts';
import { joinListedGroup, type OpenGroup, useJoiningStore } from './open-groups';

/** Opens the preview of a group that the user has not joined. */
export const openGroupPreview = (group: OpenGroup) =>
  router.push({
    pathname: '/group/join',
    params: {
      chatId: group.id,
      title: group.title,
      avatarRef: group.avatarRef ?? '',
      memberCount: String(group.memberCount),
      isChannel: group.isChannel ? '1' : '0',
      descriptionCiphertext: group.descriptionCiphertext ?? '',
    },
  });

/** Returns true if the chat was opened. */
export async function joinGroup({ id, isChannel }: OpenGroup): Promise<boolean> {
  if (useJoiningStore.getState().joiningGroupId) return false;
  useJoiningStore.setState({ joiningGroupId: id });
  try {
    return await join(id, isChannel);
  } finally {
    useJoiningStore.setState({ joiningGroupId: null });
  }
}

async function join(id: string, isChannel: boolean): Promise<boolean> {
  const hasStayed = createNavigationCheck();
  let result: JoinStatus;
  try {
    result = await joinListedGroup(id);
  } catch (error) {
    const kind = isChannel ? 'channel' : 'group';
    if (!(error instanceof AccountChangedError))
      toast(getJoinErrorMessage(error, JOIN_FAILED_TEXTS[kind], GROUP_NOT_FOUND_TEXTS[kind]));
    return false;
  }
  if (result === 'pending') {
    toast('Заявка отправлена — дождитесь одобрения администратора');
    return false;
  }
  void useConversationListStore.getState().syncFromServer({ full: true });
  if (!hasStayed()) return false;
  await openChatScreen(id);
  return true;
}
