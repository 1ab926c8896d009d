import { createContext, type ReactElement, use } from 'react';
import { useStore } from 'zustand';
import type { StoreApi } from 'zustand/vanilla';
import type { MemberTag } from '@/features/communities/members/member-tags';
import type { StagedAttachment } from '@/features/media/picking/staged';
import type { MessageAttachment } from '@/model/contents/attachments';
import type { QuoteRange } from '@/model/quote-range';
import type { ConversationDetail } from '@/model/types/chats';
import type { ConversationContext, MessageRow } from '@/model/types/timeline';
import type { LocalConversationRecord } from '@/storage/types';
import type { HistorySearchMatch } from '@/store/message-store';
import type { createFreshAnswers } from '@/tools/fresh-answers';
import type { AnswerStatus } from '@/ui/answer-status';

/**
 * One shown chat. The view creates it, every hook, component and action of the chat screen takes it
 * from the context. Its state is what several of them share; what only one needs stays in that one.
 */
export interface ChatView {
  readonly chatId: string;
  /** In the right pane of the wide layout: leaving closes the pane instead of the route. Changes with the window. */
  embedded: boolean;
  readonly store: StoreApi<ChatViewState>;
  /** What the server tells of the chat. */
  readonly details: ReturnType<typeof createFreshAnswers>;
  /** Of the draft in the composer: the chat, or the topic on show. */
  place: string;
  /** Names the chat in every action of the message store. */
  context(): ConversationContext;
  /** The timeline and the composer hand themselves over while they are mounted. */
  timeline: TimelineHandle | null;
  composer: ComposerHandle | null;
}

export interface ChatViewState {
  /** From the device first, then from the server. */
  detail: ConversationDetail | null;
  /** Decrypted; null for chats without a sealed title. */
  groupTitle: string | null;
  /** Replaces the content of the view, never its header. */
  loadError: string | null;
  /** One line under the timeline: what went wrong with the last action. */
  errorLine: string | null;
  people: ChatPeople;
  /** The store was asked for the chat's messages. */
  isOpened: boolean;
  /** The screen slides away, and does not change any more. */
  isLeaving: boolean;
  /** The post under which this chat's messages are comments. */
  discussionParent: DiscussionParent | null;

  replyTarget: ReplyTarget | null;
  editTarget: EditTarget | null;
  /** Files that go out with the next message. */
  staged: StagedAttachment[];
  /** A voice message is being recorded. */
  isRecording: boolean;
  /** The question whether the recording may be lost, with what happens then. */
  discardRequest: { onDiscard(): void } | null;
  emojiPanelOpen: boolean;
  /** The composer stands over the timeline, which runs on below it. 0 where there is none. */
  composerHeight: number;
  /** The part of it that the open emoji panel takes. */
  panelHeight: number;

  /** What lies over the chat until it is done or left: a picker, a composer of polls. Null again closes it. */
  sheet: ReactElement | null;

  /** Null outside the search in this chat. */
  search: ChatSearch | null;

  /** By id, messages beyond the loaded history that loaded ones answer. */
  answeredRows: Readonly<Record<string, MessageRow | undefined>>;

  /** The message whose menu is open. */
  menu: MessageMenuTarget | null;
  /** Null outside selection mode. */
  selectedIds: ReadonlySet<string> | null;
  /** By message, the attachments picked of an own one. Without an entry it counts whole. */
  pickedPictures?: Readonly<Record<string, readonly string[]>>;

  /** Marked for a moment after a jump; a new `tick` starts the mark anew. */
  highlight: { messageId: string; tick: number } | null;
  /** Is gone to as soon as messages show: its topic has just been opened, or the chat still loads. */
  waitingTarget: string | null;
  /** A message is being looked for, and its topic opens next. */
  isFinding: boolean;
  /** Of a chat with a bot, the thread that alone is on show. Null shows all. */
  openBotThread: string | null;
  /** Whether the panel with the threads lies over the chat. */
  botThreadsOpen: boolean;
  /** The reader scrolls, or did so a moment ago. */
  isMoving: boolean;
  /** What the timeline showed last: which opening of the chat, and where it was asked to go. Null before that. */
  lastShown: { opening: number; wish: string } | null;
  /** The newest message is in view, as measured last. Null before anything was measured. */
  atLiveEnd: boolean | null;
  /** Key of the row above which the rule "Непрочитанные сообщения" stands. */
  unreadAnchorKey: string | null;
  /** Unread messages of what is on show, for the button that leads down. */
  unreadBelow: number;
  /** In all topics of the chat. */
  unreadInChat: number;
}

export interface ChatSearch {
  query: string;
  /** The matches stand in place of the timeline, which otherwise shows one after the other. */
  asList: boolean;
  /** Newest first. */
  matches: HistorySearchMatch[];
  /** Place in `matches` of the one that is shown. */
  active: number;
  /** Counts how often the timeline was asked to go to it. */
  jumps: number;
  /** While it is loading more may follow; after an error a part of the history could not be looked through. */
  status: AnswerStatus;
}

export interface DiscussionParent {
  chatId: string;
  /** As the device has it, listed or not. */
  chat: LocalConversationRecord | null;
  row: MessageRow;
}

/** Everybody the chat shows by name. The records change only when a person does. */
export interface ChatPeople {
  /** Display name by user id: members, the other person, authors of forwarded messages. */
  names: Readonly<Record<string, string>>;
  avatars: Readonly<Record<string, string | null>>;
  /** Chips beside the names in groups. */
  tags: Readonly<Record<string, MemberTag>>;
  botIds: ReadonlySet<string>;
  /** User id by mention token in lower case, without "@". Groups only. */
  mentions: Readonly<Record<string, string>>;
}

/** What the composer answers to. */
export interface ReplyTarget {
  messageId: string;
  preview: string;
  label: string;
  quoted?: boolean;
  quote?: QuoteRange | null;
}

/** The sent message that is being changed in the composer. */
export interface EditTarget {
  messageId: string;
  initialText: string;
  existingAttachments: MessageAttachment[];
  /** Files that join those of the message. */
  staged: StagedAttachment[];
}

export interface MessageMenuTarget {
  /** As it was when the menu opened. */
  row: MessageRow;
  pageX: number | null;
  pageY: number | null;
  selectedText: string | null;
  /** The attachment on which it was opened. */
  pictureId: string | null;
}

export interface TimelineHandle {
  /** The messages of the open topic, or of the whole chat. Newest first. */
  rows: MessageRow[];
  /** Loads the history around the message when it is not there yet. */
  scrollToMessage(messageId: string): Promise<boolean>;
  scrollToNewest(options?: { animated?: boolean }): void;
  /** The user has written, and has done with what waited before. */
  readToEnd(): void;
}

export interface ComposerHandle {
  focus(): void;
  blur(): void;
  /** Puts a text back that could not be sent, before what was typed since. */
  restoreText(markup: string): void;
  /** Adds a plain text below what is written. */
  addLine(text: string): void;
  /** Removes a text that has been scheduled; what was typed beside it stays. */
  takeText(markup: string): void;
  /** Ends a voice recording without sending it. */
  discardRecording(): void;
}

export const EMPTY_PEOPLE: ChatPeople = { names: {}, avatars: {}, tags: {}, botIds: new Set(), mentions: {} };

export const ChatViewContext = createContext<ChatView | null>(null);

export function useChatView(): ChatView {
  const view = use(ChatViewContext);
  if (!view) throw new Error('only for parts of a shown chat');
  return view;
}

/** Select a value that stands in the state, never a fresh object. */
export function useChatState<T>(select: (state: ChatViewState) => T): T {
  return useStore(useChatView().store, select);
}
