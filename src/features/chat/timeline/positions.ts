/** Where the reader left each chat, for as long as the app runs. Chats left at their end have no entry. */
export interface ChatPosition {
  /** The topmost entry in view and how far its top lies below the top of the timeline. */
  key: string;
  top: number;
  messageId: string | null;
}

const positions = new Map<string, ChatPosition>();

export function savedPosition(chatId: string): ChatPosition | null {
  return positions.get(chatId) ?? null;
}

export function savePosition(chatId: string, position: ChatPosition | null) {
  if (position) positions.set(chatId, position);
  else positions.delete(chatId);
}
