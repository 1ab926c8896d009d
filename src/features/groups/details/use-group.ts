import { useFocusEffect } from 'expo-router';
import { useCallback, useEffect, useRef, useState } from 'react';
import { getConversation, getConversationMembers } from '@/api/conversations-api';
import { debouncePerAccount } from '@/core/debounce';
import { decryptOnChatKeysChange } from '@/crypto/chat-keys';
import { decryptGroupDescription, decryptGroupTitle } from '@/crypto/metadata';
import {
  getPreparedConversationOpenDetail,
  prepareConversationOpenDetail,
} from '@/features/navigation/open-chat';
import { onInboxApplied } from '@/messaging/inbox-sync';
import type { ConversationDetail, ConversationMember } from '@/model/types/chats';
import { subscribeJoinRequestsChanged } from '@/session/realtime-events';
import {
  changeLocalConversation,
  getLocalConversation,
  getLocalConversationDescription,
} from '@/storage/conversations';
import { useGroupMemberNamesStore } from '@/store/group-member-names-store';
import { createStaleResponseGuard } from '@/tools/stale-response-guard';
import { usePageQuery } from '@/ui/use-page-query';

const ignore = () => {};

/** Reload functions of the visible pages. Every new channel subscriber is a change, so bursts are merged. */
const readers = new Set<() => void>();
const readAgain = debouncePerAccount(() => {
  for (const read of readers) read();
});

/** The first rises with changes to members and roles, the second to the name, avatar and settings. */
const VERSIONS = ['groupStateVersion', 'metadataVersion'] as const;

const peopleOf = (detail: ConversationDetail | null) => (detail?.members?.length ? detail.members : null);

/**
 * Loads a group or channel with its members: from its open chat, then from the device, then from the server.
 */
export function useGroup(chatId: string | undefined) {
  const [prepared] = useState(() => (chatId ? getPreparedConversationOpenDetail(chatId) : null));
  const [detail, setDetail] = useState(prepared);
  const [members, setMembers] = useState(() => peopleOf(prepared));
  const [isDeviceRead, setDeviceRead] = useState(false);
  const [answers] = useState(createStaleResponseGuard);

  const ofServer = useRef<ConversationDetail | null>(null);

  const load = async (id: string) => {
    const showDetail = (fresh: ConversationDetail) => {
      ofServer.current = fresh;
      setDetail(fresh);
    };
    await answers.ask(() => getConversation(id), showDetail, 'detail');
    const showMembers = async (people: ConversationMember[]) => {
      setMembers(people);
      const { storeMembers } = useGroupMemberNamesStore.getState();
      await storeMembers(id, people).catch(ignore); // the next load retries
    };
    await answers.ask(() => getConversationMembers(id), showMembers, 'members');
  };
  const { loadError, reload } = usePageQuery(chatId, () => load(chatId!), 'Не удалось загрузить участников');
  useFocusEffect(
    useCallback(() => {
      if (!chatId) return;
      const read = () => void reload();
      readers.add(read);
      const stop = onInboxApplied(async (changedIds) => {
        if (!changedIds.includes(chatId)) return;
        const chat = await getLocalConversation(chatId).catch(ignore);
        const isOld = VERSIONS.some((name) => (chat?.[name] ?? 0) > (ofServer.current?.[name] ?? 0));
        if (readers.has(read) && isOld) readAgain();
      });
      return () => {
        readers.delete(read);
        stop();
      };
    }, [chatId, reload]),
  );
  useEffect(() => {
    if (!chatId) return;
    let isCurrent = true;
    const show = async () => {
      const known = await prepareConversationOpenDetail(chatId).catch(ignore);
      if (!isCurrent) return;
      setDeviceRead(true);
      if (!known) return;
      setDetail((shown) => (shown === prepared ? known : shown));
      setMembers((shown) => (shown === peopleOf(prepared) ? peopleOf(known) : shown));
    };
    void show();
    return () => {
      isCurrent = false;
    };
  }, [chatId, prepared]);
  const changeDetail = useCallback(
    (change: Partial<ConversationDetail>) => {
      answers.outdate('detail');
      setDetail((shown) => shown && { ...shown, ...change });
    },
    [answers],
  );
  const changeMembers = (change: (shown: ConversationMember[]) => ConversationMember[]) => {
    answers.outdate('members');
    setMembers((shown) => shown && change(shown));
  };
  useEffect(
    () =>
      subscribeJoinRequestsChanged(({ conversationId, pendingCount }) => {
        if (conversationId === chatId) changeDetail({ pendingJoinRequestCount: pendingCount });
      }),
    [chatId, changeDetail],
  );

  return {
    detail,
    members,
    /** Reports a failure only after the device has been read, too. */
    missing: isDeviceRead ? loadError : { ...loadError, failure: null },
    title: useOpenedTitle(detail),
    description: useDescription(detail),
    putMember: (member: ConversationMember) =>
      changeMembers((shown) => shown.map((one) => (one.userId === member.userId ? member : one))),
    dropMember: (userId: string) => changeMembers((shown) => shown.filter((one) => one.userId !== userId)),
    changeDetail,
  };
}

export type Group = ReturnType<typeof useGroup>;

function useOpenedTitle(detail: ConversationDetail | null): string {
  const { id, titleCiphertext } = detail ?? {};
  const [opened, setOpened] = useState<string | null>(null);
  useEffect(() => {
    setOpened(null);
    if (!id || !titleCiphertext) return;
    let isCurrent = true;
    const stop = decryptOnChatKeysChange(id, () =>
      decryptGroupTitle(id, titleCiphertext).then((title) => isCurrent && setOpened(title), ignore),
    );
    return () => {
      isCurrent = false;
      stop();
    };
  }, [id, titleCiphertext]);
  return opened || detail?.title || (detail?.isChannel ? 'Канал' : 'Группа');
}

/** The device stores the decrypted description without its ciphertext, which only the server returns. */
function useDescription(detail: ConversationDetail | null): string | null {
  const { id, descriptionCiphertext } = detail ?? {};
  const [text, setText] = useState<string | null>(null);
  useEffect(() => {
    if (!id) return;
    let isCurrent = true;
    const show = async () => {
      if (descriptionCiphertext === undefined) return getLocalConversationDescription(id);
      if (!descriptionCiphertext) {
        await changeLocalConversation(id, { descriptionText: null });
        return null;
      }
      const opened = await decryptGroupDescription(id, descriptionCiphertext);
      if (opened !== null) await changeLocalConversation(id, { descriptionText: opened });
      return opened;
    };
    const stop = decryptOnChatKeysChange(id, () =>
      show().then((shown) => isCurrent && setText(shown), ignore),
    );
    return () => {
      isCurrent = false;
      stop();
    };
  }, [id, descriptionCiphertext]);
  return text;
}
