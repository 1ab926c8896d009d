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
import { onBackOnline } from '@/session/server-events';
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
const reloadCallbacks = new Set<() => void>();
const reloadAll = debouncePerAccount(() => {
  for (const reloadPage of reloadCallbacks) reloadPage();
});

/** The first increases when members or roles change, the second when the name, avatar or settings do. */
const VERSIONS = ['groupStateVersion', 'metadataVersion'] as const;

const getLoadedMembers = (detail: ConversationDetail | null) =>
  detail?.members?.length ? detail.members : null;

/**
 * Loads a group or channel with its members: from its open chat, then from the device, then from the server.
 */
export function useGroup(chatId: string | undefined) {
  const [preloaded] = useState(() => (chatId ? getPreparedConversationOpenDetail(chatId) : null));
  const [detail, setDetail] = useState(preloaded);
  const [members, setMembers] = useState(() => getLoadedMembers(preloaded));
  const [isLocalDataLoaded, setLocalDataLoaded] = useState(false);
  const [responseGuard] = useState(createStaleResponseGuard);

  const serverDetail = useRef<ConversationDetail | null>(null);

  const load = async (id: string) => {
    const showDetail = (newDetail: ConversationDetail) => {
      serverDetail.current = newDetail;
      setDetail(newDetail);
    };
    await responseGuard.request(() => getConversation(id), showDetail, 'detail');
    const showMembers = async (newMembers: ConversationMember[]) => {
      setMembers(newMembers);
      const { storeMembers } = useGroupMemberNamesStore.getState();
      await storeMembers(id, newMembers).catch(ignore); // the next load retries
    };
    await responseGuard.request(() => getConversationMembers(id), showMembers, 'members');
  };
  const { loadError, reload } = usePageQuery(chatId, () => load(chatId!), 'Не удалось загрузить участников');
  useFocusEffect(
    useCallback(() => {
      if (!chatId) return;
      const reloadPage = () => void reload();
      reloadCallbacks.add(reloadPage);
      const stopReloading = onBackOnline(reloadAll);
      const stop = onInboxApplied(async (changedIds) => {
        if (!changedIds.includes(chatId)) return;
        const chat = await getLocalConversation(chatId).catch(ignore);
        const isOutdated = VERSIONS.some((name) => (chat?.[name] ?? 0) > (serverDetail.current?.[name] ?? 0));
        if (reloadCallbacks.has(reloadPage) && isOutdated) reloadAll();
      });
      return () => {
        reloadCallbacks.delete(reloadPage);
        stopReloading();
        stop();
      };
    }, [chatId, reload]),
  );
  useEffect(() => {
    if (!chatId) return;
    let isCurrent = true;
    const loadLocalDetail = async () => {
      const localDetail = await prepareConversationOpenDetail(chatId).catch(ignore);
      if (!isCurrent) return;
      setLocalDataLoaded(true);
      if (!localDetail) return;
      // Data that the server has sent in the meantime is newer.
      setDetail((current) => (current === preloaded ? localDetail : current));
      setMembers((current) =>
        current === getLoadedMembers(preloaded) ? getLoadedMembers(localDetail) : current,
      );
    };
    void loadLocalDetail();
    return () => {
      isCurrent = false;
    };
  }, [chatId, preloaded]);
  const changeDetail = useCallback(
    (change: Partial<ConversationDetail>) => {
      responseGuard.invalidate('detail');
      setDetail((current) => current && { ...current, ...change });
    },
    [responseGuard],
  );
  const changeMembers = (change: (current: ConversationMember[]) => ConversationMember[]) => {
    responseGuard.invalidate('members');
    setMembers((current) => current && change(current));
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
    /** Failures are reported only once the local data has been read, too. */
    loadError: isLocalDataLoaded ? loadError : { ...loadError, failure: null },
    title: useTitle(detail),
    description: useDescription(detail),
    updateDisplayedMember: (member: ConversationMember) =>
      changeMembers((current) => current.map((other) => (other.userId === member.userId ? member : other))),
    removeDisplayedMember: (userId: string) =>
      changeMembers((current) => current.filter((member) => member.userId !== userId)),
    changeDetail,
  };
}

export type Group = ReturnType<typeof useGroup>;

function useTitle(detail: ConversationDetail | null): string {
  const { id, titleCiphertext } = detail ?? {};
  const [decrypted, setDecrypted] = useState<string | null>(null);
  useEffect(() => {
    setDecrypted(null);
    if (!id || !titleCiphertext) return;
    let isCurrent = true;
    const stop = decryptOnChatKeysChange(id, () =>
      decryptGroupTitle(id, titleCiphertext).then((title) => isCurrent && setDecrypted(title), ignore),
    );
    return () => {
      isCurrent = false;
      stop();
    };
  }, [id, titleCiphertext]);
  return decrypted || detail?.title || (detail?.isChannel ? 'Канал' : 'Группа');
}

/** The device stores the decrypted description without its ciphertext, which only the server returns. */
function useDescription(detail: ConversationDetail | null): string | null {
  const { id, descriptionCiphertext } = detail ?? {};
  const [text, setText] = useState<string | null>(null);
  useEffect(() => {
    if (!id) return;
    let isCurrent = true;
    const loadDescription = async () => {
      if (descriptionCiphertext === undefined) return getLocalConversationDescription(id);
      if (!descriptionCiphertext) {
        await changeLocalConversation(id, { descriptionText: null });
        return null;
      }
      const decrypted = await decryptGroupDescription(id, descriptionCiphertext);
      if (decrypted !== null) await changeLocalConversation(id, { descriptionText: decrypted });
      return decrypted;
    };
    const stop = decryptOnChatKeysChange(id, () =>
      loadDescription().then((description) => isCurrent && setText(description), ignore),
    );
    return () => {
      isCurrent = false;
      stop();
    };
  }, [id, descriptionCiphertext]);
  return text;
}
