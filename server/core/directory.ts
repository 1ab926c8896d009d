/**
 * What sign-in, keys and the real-time channel must know about chats and people. The families that
 * own those tables fill it in when the server starts:
 *
 *   export function connectConversations(core: Core) {
 *     Object.assign(core.directory, { chat: (id) => …, memberIds: (id) => … });
 *   }
 *
 * (listed in families/index.ts). Until then the harmless answers below hold.
 */
export interface ChatFacts {
  id: string;
  kind: 'direct' | 'group' | 'channel' | 'saved' | 'notices' | 'thread' | 'feed';
  isOpen: boolean;
}

export interface Directory {
  chat(conversationId: string): ChatFacts | null;
  /** People who are members now; of a comments thread, those who have written or read in it. */
  memberIds(conversationId: string): string[];
  mayWrite(conversationId: string, userId: string): boolean;
  /** Every chat the person is a member of. */
  chatIdsOf(userId: string): string[];
  /** The chat belongs to a space that is hidden on this device: nothing of it is sent there. */
  isHiddenOnDevice(conversationId: string, deviceId: string): boolean;
  /** People who have the person as contact or share a chat with him, whatever his privacy says. */
  acquaintanceIds(userId: string): string[];
  /** Whether the viewer may know when the person is online. */
  maySeePresence(viewerId: string, userId: string): boolean;
  /** Adds a notice to the person's notices chat of the global space. */
  sendNotice(userId: string, payload: { type: string; message?: string; [field: string]: unknown }): void;
  /** A new account exists: give it its global space, notices chat, privacy. */
  accountCreated(userId: string): void;
  accountDeleted(userId: string): void;
  /** Whether a channel uses this name; people and channels share one link form. */
  isChannelName(username: string): boolean;
}

export function createDirectory(): Directory {
  return {
    chat: () => null,
    memberIds: () => [],
    mayWrite: () => false,
    chatIdsOf: () => [],
    isHiddenOnDevice: () => false,
    acquaintanceIds: () => [],
    maySeePresence: () => false,
    sendNotice: () => {},
    accountCreated: () => {},
    accountDeleted: () => {},
    isChannelName: () => false,
  };
}
