import type { NotificationSchedule } from '@/model/types/chats';
import type { LocalConversationRecord } from '@/storage/types';

type BySpace = Readonly<Record<string, number>>;

export interface ConversationListState {
  /** Chats of all spaces that are neither archived nor hidden: pinned ones first, then the newest. */
  conversations: LocalConversationRecord[];
  /** Of groups and channels. */
  descriptionById: Readonly<Record<string, string>>;
  /** Nothing has been read from the device yet. */
  isLoadingInitial: boolean;
  /** The server has been queried, too: an empty list now means that there are no chats. */
  isComplete: boolean;
  archivedCountBySpace: BySpace;
  /** Counts chats, not messages. */
  archivedUnreadBySpace: BySpace;
  secretCountBySpace: BySpace;
  /** Counts messages. */
  secretUnreadBySpace: BySpace;
  secretIds: ReadonlySet<string>;

  loadLocalFirst(): Promise<void>;
  /** Never rejects: on failure, the current list stays. */
  syncFromServer(options?: { full?: boolean }): Promise<void>;
  runFullSync(): Promise<void>;
  /** Reads the given chats from the device again, or all of them. */
  refreshFromLocal(conversationIds?: string[]): Promise<void>;
  refreshArchivedCount(force?: boolean): Promise<void>;
  refreshSecretFromLocal(): Promise<void>;

  setUnreadCount(conversationId: string, count: number): Promise<void>;
  setUnreadMention(conversationId: string, flag: boolean): Promise<void>;
  setUnreadReaction(conversationId: string, flag: boolean): Promise<void>;
  archiveConversation(conversationId: string): Promise<void>;
  unarchiveConversation(conversationId: string): Promise<void>;
  /** Removes the chat from the list until someone writes in it again. */
  hideConversation(conversationId: string): Promise<void>;
  /** Moves the chat into the hidden folder or out of it. */
  setSecret(conversationId: string, secret: boolean): Promise<void>;
  setMuted(conversationId: string, muted: boolean, until?: string | null): Promise<void>;
  setNotificationSchedule(conversationId: string, schedule: NotificationSchedule): Promise<void>;
  setPinned(conversationId: string, pinned: boolean): Promise<void>;
  setAutoDelete(conversationId: string, seconds: number | null, applyToHistory?: boolean): Promise<void>;
}
