/**
 * Facts about chats and users that sign-in, keys and the real-time channel need. api/register-directory.ts
 * provides them when the server starts. Until then the harmless defaults below apply.
 */
export interface ChatInfo {
  id: string;
  kind: 'direct' | 'group' | 'channel' | 'saved' | 'notices' | 'thread' | 'feed';
  isOpen: boolean;
}

export interface Directory {
  chat(conversationId: string): ChatInfo | null;
  /** Current members; for a comment thread, everyone who has written or read in it. */
  memberIds(conversationId: string): string[];
  canWrite(conversationId: string, userId: string): boolean;
  /** All chats the user is a member of. */
  chatIdsOf(userId: string): string[];
  /** Devices that hide the chat's space. They receive nothing about the chat. */
  hidingDeviceIds(conversationId: string): string[];
  /** Whether the id belongs to a space hidden on the device, or to a chat or invitation in such a space. */
  isHiddenOn(deviceId: string, id: string): boolean;
  /** Users who may see this user's presence: those who have them as a contact or share a chat with them. */
  presenceAudienceIds(userId: string): string[];
  /** The reverse: those of the given users whose presence the viewer may see. */
  knownPresenceIds(viewerId: string, userIds: string[]): string[];
  /** Adds a notice to the user's notices chat in the global space. */
  sendNotice(userId: string, payload: { type: string; message?: string; [field: string]: unknown }): void;
  /** Sets up a new account: global space, notices chat, privacy settings. */
  onAccountCreated(userId: string): void;
  onAccountDeleted(userId: string): void;
  /** Whether a channel uses this name. Users and channels share one link format. */
  isChannelName(username: string): boolean;
  /** Delivers what is waiting for a device. Called whenever it connects or reconnects. */
  onDeviceConnected(userId: string, deviceId: string): void;
}

export function createDirectory(): Directory {
  return {
    chat: () => null,
    memberIds: () => [],
    canWrite: () => false,
    chatIdsOf: () => [],
    hidingDeviceIds: () => [],
    isHiddenOn: () => false,
    presenceAudienceIds: () => [],
    knownPresenceIds: () => [],
    sendNotice: () => {},
    onAccountCreated: () => {},
    onAccountDeleted: () => {},
    isChannelName: () => false,
    onDeviceConnected: () => {},
  };
}
