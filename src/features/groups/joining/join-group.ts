import { router } from 'expo-router';
import { LateAnswerError } from '@/core/this-account';
import { joinFailure } from '@/features/communities/joining/join-failure';
import { openChatScreen, placeWatch } from '@/features/navigation/open-chat';
import type { JoinStatus } from '@/model/types/groups';
import { useConversationListStore } from '@/store/conversation-list-store';
import { toast } from '@/store/toast';
import { FAILED, GONE } from './join-texts';
import { enterOpenGroup, type OpenGroup, useJoiningStore } from './open-groups';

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
  const isStillHere = placeWatch();
  let answer: JoinStatus;
  try {
    answer = await enterOpenGroup(id);
  } catch (error) {
    const kind = isChannel ? 'channel' : 'group';
    if (!(error instanceof LateAnswerError)) toast(joinFailure(error, FAILED[kind], GONE[kind]));
    return false;
  }
  if (answer === 'pending') {
    toast('Заявка отправлена — дождитесь одобрения администратора');
    return false;
  }
  void useConversationListStore.getState().syncFromServer({ full: true });
  if (!isStillHere()) return false;
  await openChatScreen(id);
  return true;
}
