import { createContext, type ReactElement, use } from 'react';
import { useStore } from 'zustand';
import type { StoreApi } from 'zustand/vanilla';
import type { MemberTag } from '@/features/communities/members/member-tags';
import type { StagedAttachment } from '@/features/media/picking/staged-files';
import type { MessageAttachment } from '@/model/contents/attachments';
import type { QuoteRange } from '@/model/quote-range';
import type { ConversationDetail } from '@/model/types/chats';
import type { ConversationContext, MessageRow } from '@/model/types/timeline';
import type { LocalConversationRecord } from '@/storage/types';
import type { HistorySearchMatch } from '@/store/message-store';
import type { createStaleResponseGuard } from '@/tools/stale-response-guard';
import type { QueryStatus } from '@/ui/query-status';

/**
 * An open chat. The view creates it; every hook, component and action of the chat screen takes it from the
 * context. Its state holds what several of them share; anything that only one of them needs stays there.
 */
export interface ChatView {
  readonly chatId: string;
  /** In the pane of wide windows, where leaving closes the pane, not the route. Changes with the window. */
  embedded: boolean;
  readonly store: StoreApi<ChatViewState>;
  /** Ignores outdated responses with the chat's details. */
  readonly detailGuard: ReturnType<typeof createStaleResponseGuard>;
  /** Identifies the draft in the composer: that of the chat, or of the topic being displayed. */
  draftKey: string;
  /** Identifies the chat in every action of the message store. */
  context(): ConversationContext;
  /** Set by the timeline and the composer while they are mounted. */
  timeline: TimelineHandle | null;
  composer: ComposerHandle | null;
}

export interface ChatViewState {
  /** Loaded from the device first, then from the server. */
  detail: ConversationDetail | null;
  /** Decrypted; null for chats without an encrypted title. */
  groupTitle: string | null;
  /** Replaces the content of the view, never its header. */
  loadError: string | null;
  /** The error of the last action, displayed in one line below the timeline. */
  errorLine: string | null;
  people: ChatPeople;
  /** The chat's messages were requested from the store. */
  isOpened: boolean;
  /** The screen is sliding away and no longer updates. */
  isLeaving: boolean;
  /** The post that the messages of this chat comment on. */
  discussionParent: DiscussionParent | null;

  replyTarget: ReplyTarget | null;
  editTarget: EditTarget | null;
  /** Files to send with the next message. */
  staged: StagedAttachment[];
  /** A voice message is being recorded. */
  isRecording: boolean;
  /** Asks whether to discard the recording; `onDiscard` runs if the user agrees. */
  discardRequest: { onDiscard(): void } | null;
  emojiPanelOpen: boolean;
  /** The timeline continues behind the composer. 0 if there is none. */
  composerHeight: number;
  /** The part of `composerHeight` that the open emoji panel takes up. */
  panelHeight: number;

  /** Covers the chat until done or dismissed, for example a picker or the poll editor. Null closes it. */
  sheet: ReactElement | null;

  /** Null while the chat is not being searched. */
  search: ChatSearch | null;

  /** Messages outside the loaded history that loaded ones reply to, by id. */
  replyOriginals: Readonly<Record<string, MessageRow | undefined>>;

  /** The message whose menu is open. */
  menu: MessageMenuTarget | null;
  /** Null outside selection mode. */
  selectedIds: ReadonlySet<string> | null;
  /** Selected attachments of the user's own messages, by message id. No entry selects the whole message. */
  selectedImages?: Readonly<Record<string, readonly string[]>>;

  /** Highlighted briefly after a jump; a new `tick` restarts the highlight. */
  highlight: { messageId: string; tick: number } | null;
  /** Scroll target once messages are visible: its topic was just opened, or the chat is still loading. */
  pendingJumpTarget: string | null;
  /** A message is being located, and its topic opens next. */
  isLocatingMessage: boolean;
  /** The only thread displayed in a chat with a bot. Null shows all of them. */
  openBotThread: string | null;
  /** Whether the thread panel covers the chat. */
  isBotThreadPanelOpen: boolean;
  /** The user is scrolling, or was a moment ago. */
  isScrolling: boolean;
  /** What the timeline displayed last: which opening of the chat, and which requested jump target. */
  lastShown: { opening: number; jumpKey: string } | null;
  /** Whether the newest message is in view, as last measured. Null before the first measurement. */
  atLiveEnd: boolean | null;
  /** Key of the row below the "Непрочитанные сообщения" divider. */
  unreadAnchorKey: string | null;
  /** Unread messages in the displayed chat or topic, for the jump-to-end button. */
  unreadBelow: number;
  /** Unread messages in all topics of the chat. */
  unreadInChat: number;
}

export interface ChatSearch {
  query: string;
  /** The matches replace the timeline, which otherwise shows them one at a time. */
  isListOpen: boolean;
  /** Newest first. */
  matches: HistorySearchMatch[];
  /** Index in `matches` of the one being displayed. */
  activeIndex: number;
  /** Each increment makes the timeline jump to the active match. */
  jumps: number;
  /** While loading, more matches may follow. After an error, part of the history could not be searched. */
  status: QueryStatus;
}

export interface DiscussionParent {
  chatId: string;
  /** As stored on the device, listed or not. */
  chat: LocalConversationRecord | null;
  row: MessageRow;
}

/** Everyone the chat displays by name. The records change only when a person does. */
export interface ChatPeople {
  /** Display names by user id: members, the other person, authors of forwarded messages. */
  names: Readonly<Record<string, string>>;
  avatars: Readonly<Record<string, string | null>>;
  /** Chips beside the names in groups. */
  tags: Readonly<Record<string, MemberTag>>;
  botIds: ReadonlySet<string>;
  /** User ids by mention token in lower case, without "@". Groups only. */
  mentions: Readonly<Record<string, string>>;
}

/** The message that the composer replies to. */
export interface ReplyTarget {
  messageId: string;
  preview: string;
  label: string;
  quoted?: boolean;
  quote?: QuoteRange | null;
}

/** The sent message being edited in the composer. */
export interface EditTarget {
  messageId: string;
  /** Markup, from when the edit was started. Null if saving has failed: the new text may have been saved. */
  originalText: string | null;
  /** Markup. Updated as the user types, so that the edit survives when the composer closes. */
  initialText: string;
  existingAttachments: MessageAttachment[];
  /** Files to add to those of the message. */
  staged: StagedAttachment[];
}

export interface MessageMenuTarget {
  /** As it was when the menu opened. */
  row: MessageRow;
  pageX: number | null;
  pageY: number | null;
  selectedText: string | null;
  /** The attachment on which the menu was opened. */
  imageId: string | null;
}

export interface TimelineHandle {
  /** The messages of the open topic, or of the whole chat, newest first. */
  rows: MessageRow[];
  /** Loads the history around the message if necessary. */
  scrollToMessage(messageId: string): Promise<boolean>;
  scrollToNewest(options?: { animated?: boolean }): void;
  /** Marks everything as read, because the user has written a message. */
  markReadToEnd(): void;
}

export interface ComposerHandle {
  focus(): void;
  blur(): void;
  /** Restores text that could not be sent, in front of what was typed since. */
  restoreText(markup: string): void;
  /** Adds plain text below the current text. */
  addLine(text: string): void;
  /** Removes text that has been scheduled, and keeps what was typed next to it. */
  removeText(markup: string): void;
  /** Ends a voice recording without sending it. */
  discardRecording(): void;
}

export const EMPTY_PEOPLE: ChatPeople = { names: {}, avatars: {}, tags: {}, botIds: new Set(), mentions: {} };

export const ChatViewContext = createContext<ChatView | null>(null);

export function useChatView(): ChatView {
  const view = use(ChatViewContext);
  if (!view) throw new Error('useChatView is only available inside a chat');
  return view;
}

/** `select` must return a value that is part of the state, never a new object. */
export function useChatState<T>(select: (state: ChatViewState) => T): T {
  return useStore(useChatView().store, select);
}
