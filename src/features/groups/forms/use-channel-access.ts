import { useLocalSearchParams } from 'expo-router';
import { useState } from 'react';
import { getConversationErrorMessage } from '@/api/conversation-errors';
import {
  approveAllJoinRequests,
  changeGroup,
  type GroupChange,
  getConversation,
  setChannelUsername,
} from '@/api/conversations-api';
import { buildGroupInviteLinkUrl, getGroupInviteLink } from '@/api/group-invites-api';
import type { ConversationDetail } from '@/model/types/chats';
import { useConversationListStore } from '@/store/conversation-list-store';
import { usePageQuery } from '@/ui/use-page-query';
import { type Failure, useRequest } from '@/ui/use-request';
import { channelLink } from './channel-names';
import { useChannelUsernameCheck } from './use-channel-username-check';

const SAVING_FAILED = 'Не удалось сохранить изменения';

/** Manages a channel's type, public name and link. Each change is saved immediately. */
export function useChannelAccess() {
  const { chatId, fresh, title } = useLocalSearchParams<{ chatId: string; fresh?: string; title?: string }>();
  const isNew = fresh === '1';
  const {
    value: channel,
    loadError,
    change: setChannel,
  } = usePageQuery(chatId, () => getConversation(chatId), 'Не удалось загрузить канал');
  const [typedName, setTypedName] = useState<string | null>(null);
  const { isBusy: isSaving, error, run } = useRequest();

  // An invitation also admits to the channel's space, so public channels do not use one.
  const needsInvite = channel !== undefined && !channel.isOpen;
  const { value: invite, loadError: inviteLoadError } = usePageQuery(
    needsInvite ? chatId : null,
    () => getGroupInviteLink(chatId),
    'Не удалось загрузить ссылку',
  );

  const savedName = channel?.channelUsername ?? '';
  const name = typedName ?? savedName;
  const nameStatus = useChannelUsernameCheck(name, {
    conversationId: chatId,
    skip: name !== '' && name === savedName,
  });

  const save = async (sendChange: () => Promise<ConversationDetail>, failure: Failure) => {
    if (!channel) return;
    await run(async () => {
      const changedChannel = await sendChange();
      setChannel(() => changedChannel);
      void useConversationListStore.getState().syncFromServer();
    }, failure);
  };
  // Any link could contain a title, so it is trusted only right after the channel was created.
  const newChannelTitle = isNew ? title : undefined;
  const change = (settings: GroupChange) =>
    void save(() => changeGroup(chatId, settings, newChannelTitle), SAVING_FAILED);
  const link = needsInvite
    ? invite && buildGroupInviteLinkUrl(invite.token)
    : savedName && channelLink(savedName);

  return {
    chatId,
    isNew,
    channel,
    loadError,
    inviteLoadError,
    isSaving,
    error,
    link: link || null,
    change,
    name,
    setName: setTypedName,
    nameStatus,
    isNameChanged: name !== savedName,
    saveName: () =>
      void save(
        () => setChannelUsername(chatId, name),
        (reason) => getConversationErrorMessage(reason, 'channelUsername'),
      ),
    approveAllAndStopRequests: () =>
      void save(async () => {
        await approveAllJoinRequests(chatId);
        return changeGroup(chatId, { joinRequestsEnabled: false }, newChannelTitle);
      }, SAVING_FAILED),
  };
}
