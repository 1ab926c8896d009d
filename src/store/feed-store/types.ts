import type { FeedItem, FeedSource, FeedSourceKind } from '@/model/types/feed';
import type { FeedAudience } from '@/model/types/messages';
import type { UserSummary } from '@/model/types/people';
import type { MessageRow } from '@/model/types/timeline';

export interface FeedListState {
  /** Newest first. */
  items: FeedItem[];
  /** The `beforeSequence` of the next older page. */
  nextCursor: string | null;
  hasMore: boolean;
  /** The first load, with nothing to display yet. */
  isLoading: boolean;
  isLoadingMore: boolean;
  isRefreshing: boolean;
  /** A load while entries are already displayed. */
  isSyncing: boolean;
  /** Has been filled once, from the device or the server. */
  loaded: boolean;
  error: string | null;
}

/** A post of the user that the server does not have yet. Displayed above the newest entries of every list. */
export interface PendingPost {
  localPendingId: string;
  conversationId: string;
  audience: FeedAudience;
  /** Its text and files, and whether it is waiting or was rejected, and why. */
  row: MessageRow;
}

export interface FeedComposerState {
  open: boolean;
  mode: 'post' | 'reply';
  /** The entry being replied to. */
  target: FeedItem | null;
  /** Changes each time the composer opens. */
  nonce: number;
}

export interface FeedData {
  /** By `feedKey`. */
  lists: Readonly<Record<string, FeedListState>>;
  /** Sources, decrypted group names and users that the lists refer to, by ID. */
  conversations: Readonly<Record<string, FeedSource>>;
  titles: Readonly<Record<string, string>>;
  users: Readonly<Record<string, UserSummary>>;
  /** Null for all spaces. */
  activeSpaceId: string | null;
  hiddenKinds: string[];
  mutedIds: string[];
  /** Latest first. */
  pendingPosts: PendingPost[];
  /** The composer's sheet is open. */
  replyOpen: boolean;
  composer: FeedComposerState;
  /** Messages replied to from the feed since the app started. */
  repliedIds: Readonly<Record<string, true>>;
}

export interface FeedActions {
  /** Loads what the device has stored: the preferences, the displayed list and the waiting posts. */
  loadFromDevice(): Promise<void>;
  setActiveSpace(spaceId: string | null): void;
  /** Adds a source before the server returns it. */
  addSource(source: FeedSource): void;
  /** For users who are named but have posted nothing. Never rejects. */
  loadPeople(userIds: readonly string[], signal?: AbortSignal): Promise<void>;
  load(spaceId: string | null, mode?: 'initial' | 'refresh'): Promise<void>;
  loadMore(spaceId: string | null): Promise<void>;
  openPostComposer(): void;
  openReplyComposer(item: FeedItem): void;
  hideComposer(): void;
  setReplyOpen(isOpen: boolean): void;
  markReplied(messageId: string): void;

  retryPost(post: PendingPost): Promise<void>;
  discardPost(post: PendingPost): Promise<void>;

  /** The visual effect belongs to features/feed. Never rejects: a rejected change is reverted. */
  toggleReaction(item: FeedItem, emoji: string): Promise<void>;
  /** `keys` are all options that the user chooses now, each as "poll:" and its number. */
  setPollVote(item: FeedItem, keys: string[]): Promise<void>;
  toggleKind(kind: FeedSourceKind): void;
  muteSource(conversationId: string): void;
  unmuteSource(conversationId: string): void;
  syncPreferences(): Promise<void>;
  loadMuted(): Promise<void>;
}

export type FeedState = FeedData & FeedActions;
