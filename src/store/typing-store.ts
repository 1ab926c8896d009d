import { createAccountStore, perAccountAndMode } from '@/core/account-store';
import { onServerEvent } from '@/session/server-events';

/** A user whose last notice is older than this has stopped typing, or lost the connection. */
const TYPING_TIMEOUT_MS = 6000;

interface TypingState {
  /** Who is typing in each chat, in the order in which they started. */
  typingByConversation: Record<string, string[]>;
  setTyping(conversationId: string, userId: string, isTyping: boolean): void;
}

const NOBODY: string[] = [];
const getTimers = perAccountAndMode(
  () => new Map<string, ReturnType<typeof setTimeout>>(),
  (timers) => timers.forEach(clearTimeout),
);

export const useTypingStore = createAccountStore<TypingState>((set, get) => ({
  typingByConversation: {},

  setTyping(conversationId, userId, isTyping) {
    const timers = getTimers();
    const timerKey = `${conversationId}|${userId}`;
    clearTimeout(timers.get(timerKey));
    timers.delete(timerKey);
    if (isTyping) {
      const expire = () => get().setTyping(conversationId, userId, false);
      timers.set(timerKey, setTimeout(expire, TYPING_TIMEOUT_MS));
    }
    set((state) => {
      const typing = state.typingByConversation[conversationId] ?? NOBODY;
      if (typing.includes(userId) === isTyping) return state;
      const userIds = isTyping ? [...typing, userId] : typing.filter((id) => id !== userId);
      return { typingByConversation: { ...state.typingByConversation, [conversationId]: userIds } };
    });
  },
}));

export function useTypingUsersFor(conversationId: string, excludeUserId?: string | null): string[] {
  const typing = useTypingStore((state) => state.typingByConversation[conversationId]) ?? NOBODY;
  if (!excludeUserId || !typing.includes(excludeUserId)) return typing;
  return typing.length === 1 ? NOBODY : typing.filter((id) => id !== excludeUserId);
}

onServerEvent('typing.update', (event) =>
  useTypingStore.getState().setTyping(event.conversationId, event.userId, event.isTyping),
);
// The message is what its sender was typing.
onServerEvent('message.new', ({ conversationId, message: { senderId } }) => {
  const { typingByConversation, setTyping } = useTypingStore.getState();
  if (senderId && typingByConversation[conversationId]?.includes(senderId)) {
    setTyping(conversationId, senderId, false);
  }
});
