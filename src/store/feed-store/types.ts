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
  /** The first load, with nothing to show yet. */
  isLoading: boolean;
  isLoadingMore: boolean;
  isRefreshing: boolean;
  /** A load behind entries that are shown. */
  isSyncing: boolean;
  /** Filled once, from the device or the server. */
  loaded: boolean;
  error: string | null;
}

/** A post of the user that the server does not have yet. It stands above the newest entries of every list. */
export interface WaitingPost {
  localPendingId: string;
  conversationId: string;
  audience: FeedAudience;
  /** Its text and files, whether it waits or was refused, and why. */
  row: MessageRow;
}

export interface FeedComposerState {
  open: boolean;
  mode: 'post' | 'reply';
  /** What is answered. */
  target: FeedItem | null;
  /** Another one with each opening. */
  nonce: number;
}

export interface FeedData {
  /** By `feedKey`. */
  lists: Readonly<Record<string, FeedListState>>;
  /** Sources, opened titles of groups, and people that the lists need, by id. */
  conversations: Readonly<Record<string, FeedSource>>;
  titles: Readonly<Record<string, string>>;
  users: Readonly<Record<string, UserSummary>>;
  /** Null: all spaces. */
  activeSpaceId: string | null;
  hiddenKinds: string[];
  mutedIds: string[];
  /** The latest first. */
  waitingPosts: WaitingPost[];
  /** The sheet of the composer is up. */
  replyOpen: boolean;
  composer: FeedComposerState;
  /** What was answered from the feed since the app began. */
  repliedIds: Readonly<Record<string, true>>;
}

export interface FeedVerbs {
  /** What the device keeps: the preferences, the list on show, the posts that wait. */
  openFromDevice(): Promise<void>;
  setActiveSpace(spaceId: string | null): void;
  /** Makes a source known before the server names it. */
  addSource(source: FeedSource): void;
  /** For people who have posted nothing, but are named. Never fails. */
  learnPeople(userIds: readonly string[], wish?: AbortSignal): Promise<void>;
  load(spaceId: string | null, mode?: 'initial' | 'refresh'): Promise<void>;
  loadMore(spaceId: string | null): Promise<void>;
  openPostComposer(): void;
  openReplyComposer(item: FeedItem): void;
  hideComposer(): void;
  setReplyOpen(isOpen: boolean): void;
  markReplied(messageId: string): void;

  retryPost(post: WaitingPost): Promise<void>;
  discardPost(post: WaitingPost): Promise<void>;

  /** Its effect belongs to features/feed. Never fails: a refusal takes the change back. */
  toggleReaction(item: FeedItem, emoji: string): Promise<void>;
  /** Keys "poll:" and the number of an option: all that the user chooses now. */
  setPollVote(item: FeedItem, keys: string[]): Promise<void>;
  toggleKind(kind: FeedSourceKind): void;
  muteSource(conversationId: string): void;
  unmuteSource(conversationId: string): void;
  syncPreferences(): Promise<void>;
  loadMuted(): Promise<void>;
}

export type FeedState = FeedData & FeedVerbs;
