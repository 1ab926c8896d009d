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
  /** Devices on which the chat's space is hidden: nothing of it is sent there. */
  hidingDeviceIds(conversationId: string): string[];
  /** Whether the id is that of a space which the device hides, or of a chat or an invitation there. */
  isHiddenOn(deviceId: string, id: string): boolean;
  /** Who may know when the person comes and goes: people who have him as contact or share a chat with him. */
  presenceWitnessIds(userId: string): string[];
  /** The same seen from the other side: those of the people of whom the viewer may know it. */
  knownPresenceIds(viewerId: string, userIds: string[]): string[];
  /** Adds a notice to the person's notices chat of the global space. */
  sendNotice(userId: string, payload: { type: string; message?: string; [field: string]: unknown }): void;
  /** A new account exists: give it its global space, notices chat, privacy. */
  accountCreated(userId: string): void;
  accountDeleted(userId: string): void;
  /** Whether a channel uses this name; people and channels share one link form. */
  isChannelName(username: string): boolean;
  /** A device is on the line, perhaps again: give it what waits for it. */
  deviceConnected(userId: string, deviceId: string): void;
}

export function createDirectory(): Directory {
  return {
    chat: () => null,
    memberIds: () => [],
    mayWrite: () => false,
    chatIdsOf: () => [],
    hidingDeviceIds: () => [],
    isHiddenOn: () => false,
    presenceWitnessIds: () => [],
    knownPresenceIds: () => [],
    sendNotice: () => {},
    accountCreated: () => {},
    accountDeleted: () => {},
    isChannelName: () => false,
    deviceConnected: () => {},
  };
}
