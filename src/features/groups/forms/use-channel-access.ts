import { useFocusEffect, useLocalSearchParams } from 'expo-router';
import { useCallback, useEffect, useState } from 'react';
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
import { createFreshAnswers } from '@/tools/fresh-answers';
import { type Failure, useRequest } from '@/ui/use-request';
import { channelLink } from './channel-names';
import { useChannelUsernameCheck } from './use-channel-username-check';

const SAVING_FAILED = 'Не удалось сохранить изменения';

/** A channel's kind, public name and link, each of which is saved at once. */
export function useChannelAccess() {
  const { chatId, fresh, title } = useLocalSearchParams<{ chatId: string; fresh?: string; title?: string }>();
  const isFresh = fresh === '1';
  const [channel, setChannel] = useState<ConversationDetail | null>(null);
  const [typedName, setTypedName] = useState<string | null>(null);
  const [inviteUrl, setInviteUrl] = useState<string | null>(null);
  const [answers] = useState(createFreshAnswers);
  const { isBusy: isSaving, error, setError, run } = useRequest();

  const load = useCallback(() => {
    answers
      .ask(() => getConversation(chatId), setChannel)
      .catch(() => setError('Не удалось загрузить канал'));
  }, [chatId, answers, setError]);
  useFocusEffect(load);

  const needsInvite = channel !== null && !channel.isOpen && inviteUrl === null;
  useEffect(() => {
    // Each look at the channel is a new try.
    if (!needsInvite || !channel) return;
    let isCurrent = true;
    getGroupInviteLink(channel.id).then(
      ({ token }) => isCurrent && setInviteUrl(buildGroupInviteLinkUrl(token)),
      () => isCurrent && setError('Не удалось загрузить ссылку'),
    );
    return () => {
      isCurrent = false;
    };
  }, [needsInvite, channel, setError]);

  const savedName = channel?.channelUsername ?? '';
  const name = typedName ?? savedName;
  const nameStatus = useChannelUsernameCheck(name, {
    conversationId: chatId,
    skip: name !== '' && name === savedName,
  });

  const save = async (change: () => Promise<ConversationDetail>, failure: Failure) => {
    if (!channel) return;
    await run(async () => {
      const changed = await change();
      answers.outdate();
      setChannel(changed);
      void useConversationListStore.getState().syncFromServer();
    }, failure);
  };
  // Any link could carry a title: only the form that has just made the channel is believed.
  const ownTitle = isFresh ? title : undefined;
  const change = (settings: GroupChange) =>
    void save(() => changeGroup(chatId, settings, ownTitle), SAVING_FAILED);
  const link = channel?.isOpen ? savedName && channelLink(savedName) : inviteUrl;

  return {
    ...{ chatId, isFresh, channel, isSaving, error, link: link || null, change },
    ...{ name, setName: setTypedName, nameStatus, isNameChanged: name !== savedName },
    saveName: () =>
      void save(
        () => setChannelUsername(chatId, name),
        (reason) => getConversationErrorMessage(reason, 'channelUsername'),
      ),
    approveAllAndStopRequests: () =>
      void save(async () => {
        await approveAllJoinRequests(chatId);
        return changeGroup(chatId, { joinRequestsEnabled: false }, ownTitle);
      }, SAVING_FAILED),
  };
}
