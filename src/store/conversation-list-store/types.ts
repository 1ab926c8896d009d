import type { NotificationSchedule } from '@/model/types/chats';
import type { LocalConversationRecord } from '@/storage/types';

type BySpace = Readonly<Record<string, number>>;

export interface ConversationListState {
  /** Of all spaces, neither archived nor hidden: pinned ones first, then the newest. */
  conversations: LocalConversationRecord[];
  /** Of groups and channels. */
  descriptionById: Readonly<Record<string, string>>;
  /** Nothing was read from the device yet. */
  isLoadingInitial: boolean;
  /** The server was asked, too: an empty list now means that there are no chats. */
  isComplete: boolean;
  archivedCountBySpace: BySpace;
  /** Chats, not messages. */
  archivedUnreadBySpace: BySpace;
  secretCountBySpace: BySpace;
  /** Messages. */
  secretUnreadBySpace: BySpace;
  secretIds: ReadonlySet<string>;

  loadLocalFirst(): Promise<void>;
  /** Never fails: what is shown stays. */
  syncFromServer(options?: { full?: boolean }): Promise<void>;
  runFullSync(): Promise<void>;
  /** Reads the chats that have changed on the device, or all. */
  refreshFromLocal(conversationIds?: string[]): Promise<void>;
  refreshArchivedCount(force?: boolean): Promise<void>;
  refreshSecretFromLocal(): Promise<void>;

  setUnreadCount(conversationId: string, count: number): Promise<void>;
  setUnreadMention(conversationId: string, flag: boolean): Promise<void>;
  setUnreadReaction(conversationId: string, flag: boolean): Promise<void>;
  archiveConversation(conversationId: string): Promise<void>;
  unarchiveConversation(conversationId: string): Promise<void>;
  /** Off the list until somebody writes in the chat again. */
  hideConversation(conversationId: string): Promise<void>;
  /** Into the hidden folder or out of it. */
  setSecret(conversationId: string, secret: boolean): Promise<void>;
  setMuted(conversationId: string, muted: boolean, until?: string | null): Promise<void>;
  setNotificationSchedule(conversationId: string, schedule: NotificationSchedule): Promise<void>;
  setPinned(conversationId: string, pinned: boolean): Promise<void>;
  setAutoDelete(conversationId: string, seconds: number | null, applyToHistory?: boolean): Promise<void>;
}
