import { isDecoyMode } from '@/core/current-account';
import { canWriteTo } from '@/features/groups/channel-rights';
import { chatName } from '@/messaging/chat-texts';
import { getAvatarColor } from '@/model/people';
import { clearShareTargets, setShareTargets, supportsShareTargets } from '@/platform/share-intent';
import { useContactsStore } from '@/store/contacts-store';
import { useConversationListStore } from '@/store/conversation-list-store';
import { combineCleanups } from '@/tools/listeners';

const MAX_TARGETS = 8;
const DEBOUNCE_MS = 1500;

/** Publishes the latest chats to the system's share sheet. */
function publish() {
  if (isDecoyMode()) return clearShareTargets();
  const { contactsById } = useContactsStore.getState();
  const targets = useConversationListStore
    .getState()
    .conversations.filter(canWriteTo)
    .sort((a, b) => (b.lastMessageAt ?? '').localeCompare(a.lastMessageAt ?? ''))
    .map((chat) => ({
      id: chat.conversationId,
      label: chatName(chat, contactsById[chat.participantId ?? '']?.displayAlias).trim(),
      color: getAvatarColor(chat.conversationId),
    }))
    .filter(({ label }) => label)
    .slice(0, MAX_TARGETS);
  return setShareTargets(targets);
}

/** Keeps the share targets in sync with the chat list. Stopping does not clear them. */
export function startShareTargetSync(): () => void {
  if (!supportsShareTargets) return () => {};
  let timer: ReturnType<typeof setTimeout>;
  const schedulePublish = () => {
    clearTimeout(timer);
    timer = setTimeout(publish, DEBOUNCE_MS);
  };
  schedulePublish();
  return combineCleanups(
    useConversationListStore.subscribe(schedulePublish),
    useContactsStore.subscribe(schedulePublish),
    () => clearTimeout(timer),
  );
}

export const stopShareTargets = clearShareTargets;
