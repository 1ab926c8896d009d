import { beforeEach, expect, test, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import type { MessageAttachment } from '@/model/contents/attachments';
import type { ConversationDetail } from '@/model/types/chats';
import type { MediaViewerActions } from '@/model/types/media';
import type { MessageReaction } from '@/model/types/messages';
import type { MessageRow } from '@/model/types/timeline';
import { useAuthStore } from '@/store/auth-store';
import { useMessageStore } from '@/store/message-store';
import { useImageViewerStore, useVideoViewerStore } from '@/store/viewer-stores';
import { type ChatView, EMPTY_PEOPLE } from '../chat-view';
import { refreshViewerActions } from '../view/use-refresh-viewer-actions';
import { getChatGallery, viewerActions } from './viewer-actions';

vi.mock('expo-router', () => ({ router: {} }));
vi.mock('react-native', () => ({ Keyboard: {} }));

const setReaction = vi.fn(async () => {});
const clearReaction = vi.fn(async () => {});
const sendMessage = vi.fn(async () => 'local');

const image = (attachmentId: string) => ({ attachmentId, mime: 'image/png' }) as MessageAttachment;
const message = (messageId: string, imageIds: string[], change: Partial<MessageRow> = {}) =>
  ({
    messageId,
    isDeleted: false,
    systemNoticeType: null,
    senderId: 'anna',
    createdAt: '2026-12-22T12:00:00Z',
    attachments: imageIds.map(image),
    reactions: [] as MessageReaction[],
    ...change,
  }) as MessageRow;

function openChat(rows: MessageRow[], detail: Partial<ConversationDetail> = { type: 'direct' }) {
  showRows(rows);
  return {
    chatId: 'chat',
    context: () => ({ conversationId: 'chat' }),
    store: createStore(() => ({
      detail,
      people: { ...EMPTY_PEOPLE, names: { anna: 'Анна' } },
      replyTarget: { messageId: 'other' },
    })),
  } as unknown as ChatView;
}
const showRows = (rows: MessageRow[], hasMoreOlder = true) =>
  useMessageStore.setState({
    byConversation: { chat: { rows, hasMoreOlder } as never, comments: { rows: [] } as never },
  });

beforeEach(() => {
  vi.clearAllMocks();
  useMessageStore.setState({ setReaction, clearReaction, sendMessage });
  useAuthStore.setState({ user: { id: 'me' } as never });
});

test('the images of a chat are in the order of their messages, each with its own reactions', () => {
  const own = { userId: 'me', emoji: '🔥', attachmentId: 'b' };
  const album = message('m2', ['b', 'c'], { reactions: [own, { userId: 'me', emoji: '👍' }] });
  const view = openChat([album, message('m1', ['a'], { reactions: [{ userId: 'me', emoji: '👍' }] })]);
  const { attachments, actionsByAttachment } = getChatGallery(view);
  expect(attachments.map(({ attachmentId }) => attachmentId)).toEqual(['a', 'b', 'c']);
  expect(actionsByAttachment.map((actions) => actions?.ownReactionEmoji)).toEqual(['👍', '🔥', null]);
  expect(actionsByAttachment[1]?.imageReactions).toEqual([{ emoji: '🔥', count: 1, isOwn: true }]);

  actionsByAttachment[1]?.onReact?.('🔥');
  actionsByAttachment[2]?.onReact?.('🔥');
  expect(clearReaction).toHaveBeenCalledWith('chat', 'm2', 'b');
  expect(setReaction).toHaveBeenCalledWith('chat', 'm2', '🔥', 'c');
});

test('the viewer contains only the images of the open topic', () => {
  const inTopic = message('m1', ['a'], { threadId: 'food' });
  const view = openChat([message('m2', ['b']), inTopic]);
  view.timeline = { rows: [inTopic] } as ChatView['timeline'];
  expect(getChatGallery(view).attachments.map(({ attachmentId }) => attachmentId)).toEqual(['a']);
});

test('a reaction added in an open viewer can be removed there, even after a new image has arrived', () => {
  const view = openChat([message('m1', ['a'])]);
  view.timeline = { rows: [message('m1', ['a'])] } as ChatView['timeline']; // rendered before the reaction
  const { attachments, actionsByAttachment } = getChatGallery(view);
  useImageViewerStore.getState().open(attachments, 0, actionsByAttachment);
  useVideoViewerStore.getState().open(attachments[0]!, actionsByAttachment[0]);
  showRows([message('m2', ['b']), message('m1', ['a'], { reactions: [{ userId: 'me', emoji: '👍' }] })]);
  refreshViewerActions(view);
  const [displayedActions] = useImageViewerStore.getState().actionsByAttachment;
  expect(useVideoViewerStore.getState().actions?.ownReactionEmoji).toBe('👍');
  displayedActions?.onReact?.('👍');
  expect(clearReaction).toHaveBeenCalledWith('chat', 'm1', null);
});

test('an open viewer drops the actions of deleted images, but keeps those of images that are not loaded', () => {
  const album = message('m2', ['b', 'c']);
  const view = openChat([message('m3', ['d']), album, message('m1', ['a'])]);
  const { attachments, actionsByAttachment } = getChatGallery(view);
  useImageViewerStore.getState().open(attachments, 0, actionsByAttachment);
  useVideoViewerStore.getState().open(attachments[3]!, actionsByAttachment[3]);
  const haveActions = () =>
    useImageViewerStore.getState().actionsByAttachment.map((actions) => actions !== null);

  const decoded = { decodeStatus: 'decoded' } as const;
  showRows([message('m3', [], { isDeleted: true }), message('m2', ['c'], decoded)]);
  refreshViewerActions(view);
  expect(haveActions()).toEqual([true, false, true, false]);
  expect([...useImageViewerStore.getState().deletedIds]).toEqual(['b', 'd']);
  expect(useVideoViewerStore.getState().isDeleted).toBe(true);
  expect(useVideoViewerStore.getState().actions).toBeNull();

  showRows([], false); // the other person has deleted the whole chat
  refreshViewerActions({ ...view, chatId: 'comments' });
  expect(haveActions()).toEqual([true, false, true, false]);
  refreshViewerActions(view);
  expect(haveActions()).toEqual([false, false, false, false]);
});

test('replying from a viewer does not affect the reply in the composer', async () => {
  const row = message('m1', ['a']);
  const view = openChat([row]);
  viewerActions(view, row, row.attachments[0]!).onReplyText?.('[b]Да[/b]');
  viewerActions(view, row, row.attachments[0]!).onReplyVoice?.('blob:voice', [1], 7);
  expect(view.store.getState().replyTarget).toEqual({ messageId: 'other' });
  await vi.waitFor(() => expect(sendMessage).toHaveBeenCalledTimes(2));
  const [text, voice] = sendMessage.mock.calls as unknown[][];
  expect(text?.slice(1, 3)).toEqual(['\\[b]Да\\[/b]', 'm1']);
  expect(voice?.slice(1, 5)).toMatchObject([
    '',
    'm1',
    null,
    [{ localUri: 'blob:voice', durationSeconds: 7 }],
  ]);
});

const READER: (keyof MediaViewerActions)[] = ['onForward', 'onReact'];
const WRITER: (keyof MediaViewerActions)[] = [
  'onForward',
  'onReact',
  'onReply',
  'onReplyText',
  'onReplyVoice',
  'onSendEdited',
];

test.each<[string, Partial<ConversationDetail>, boolean, (keyof MediaViewerActions)[]]>([
  ['own', { type: 'direct' }, true, [...WRITER, 'onDelete']],
  ["another user's", { type: 'direct' }, false, WRITER],
  ['in a channel, for a reader', { type: 'group', isChannel: true, myRole: 'MEMBER' }, false, READER],
])('only the permitted actions are offered for an image: %s', (_, detail, isOwn, expected) => {
  const row = message('m1', ['a'], { isOwn });
  const actions = Object.entries(viewerActions(openChat([row], detail), row, row.attachments[0]!));
  const handlers = actions.filter(([, action]) => typeof action === 'function').map(([name]) => name);
  expect(handlers.sort()).toEqual([...expected].sort());
});
