import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import type { MessageAttachment, OutgoingAttachment } from '@/model/contents/attachments';
import { appendQuoteRange } from '@/model/quote-range';
import type { ConversationDetail } from '@/model/types/chats';
import type { MessageRow } from '@/model/types/timeline';
import * as clipboard from '@/platform/clipboard';
import { useAppAlertStore } from '@/store/alert-store';
import { useMessageStore } from '@/store/message-store';
import { useTranscriptionStore } from '@/store/transcription-store';
import { type ChatView, type ChatViewState, EMPTY_PEOPLE } from '../chat-view';
import { createSearch } from '../search/open-search';
import { copySelection } from './copy';
import { confirmDeleteSelection } from './delete';
import { closeDiscussion } from './discussion';
import { cancelMessage, editUnsentMessage, removeUnsentFiles } from './pending';
import { togglePin, unpin, unpinAll } from './pin';
import { handleStopPoll } from './poll';
import { beginEdit, beginReply } from './reply-edit';

vi.mock('expo-router', () => ({ router: {} }));
vi.stubGlobal('requestAnimationFrame', () => 0);

const discardPendingMessage = vi.fn(async () => {});
const deleteMessageAction = vi.fn(async () => ({ ok: false as const, error: 'Нет прав' }));
const restoreText = vi.fn();

const message = (fields: Partial<MessageRow>) =>
  ({
    key: fields.messageId ?? 'pending:local',
    messageId: null,
    clientMessageId: 'client',
    renderText: 'Привет',
    attachments: [],
    pendingAttachments: [],
    attachmentTransferIds: [],
    systemNoticeType: null,
    replyToMessageId: null,
    ...fields,
  }) as MessageRow;

function openChat(rows: MessageRow[] = [], state: Partial<ChatViewState> = {}) {
  useMessageStore.setState({ byConversation: { chat: { rows } as never } });
  return {
    chatId: 'chat',
    store: createStore(() => ({
      detail: null,
      people: EMPTY_PEOPLE,
      errorLine: null,
      menu: null,
      replyTarget: null,
      editTarget: null,
      selectedIds: null,
      staged: [],
      ...state,
    })),
    composer: { restoreText, focus: () => {} },
  } as unknown as ChatView;
}

beforeEach(() => {
  vi.clearAllMocks();
  useMessageStore.setState({ discardPendingMessage, deleteMessageAction });
  useAppAlertStore.setState({ queue: [] });
});
afterEach(() => void useMessageStore.setState({ byConversation: {} }));

test.each([
  [
    'is loaded',
    [message({ messageId: 'm1', clientMessageId: 'x', renderText: 'Идём в кино?' })],
    { preview: 'кино', quoted: true },
  ],
  ['is not loaded', [], { preview: 'Сообщение' }],
])('an unsent message returns to the composer as a reply to a message that %s', async (_, rows, target) => {
  const quote = { start: 7, length: 4 };
  const unsent = message({ renderText: appendQuoteRange('Да', quote), replyToMessageId: 'm1' });
  const view = openChat(rows);
  await editUnsentMessage(view, unsent);
  expect(discardPendingMessage).toHaveBeenCalledWith('chat', 'local');
  expect(restoreText).toHaveBeenCalledWith('Да');
  expect(view.store.getState().replyTarget).toMatchObject({ messageId: 'm1', quote, ...target });
});

test.each([
  ['Анна, напомни', { start: 17, length: 14 }],
  ['Анна завтра', { start: 0, length: 11 }],
])('a selected name is quoted as it is written in the message: %s', (fragment, quote) => {
  const people = { ...EMPTY_PEOPLE, mentions: { anna: 'a' }, names: { a: 'Анна' } };
  const view = openChat([], { people });
  beginReply(view, message({ messageId: 'm1', renderText: 'Анна завтра тут. @anna, напомни!' }), fragment);
  expect(view.store.getState().replyTarget).toMatchObject({ quote });
});

test.each([
  ['replying to', beginReply],
  ['editing', beginEdit],
])('%s a message that was found by searching brings the composer back', (_, begin) => {
  const view = openChat([], { search: createSearch('кино') });
  begin(view, message({ messageId: 'm1' }));
  expect(view.store.getState().search).toBeNull();
});

test('an unsent voice message returns to the composer as a voice message', async () => {
  const file = { mime: 'audio/mp4', name: 'voice.m4a', kind: 'audio' as const };
  const voice = { ...file, waveform: [0.5, 1], durationSeconds: 7 };
  const unsent = message({
    renderText: '',
    pendingAttachments: [{ ...voice, localUri: 'blob:voice', width: null, height: null }],
    attachmentTransferIds: ['client_0'],
  });
  const view = openChat();
  await editUnsentMessage(view, unsent);
  expect(view.store.getState().staged).toEqual([{ ...voice, uri: 'blob:voice' }]);
});

const unsentFile = (name: string): OutgoingAttachment => ({
  localUri: `blob:${name}`,
  name,
  mime: 'image/png',
  kind: 'image',
  width: null,
  height: null,
});

test.each([
  ['one of three', 'Море', [0], ['b', 'c']],
  ['the files under one progress ring', '', [0, 2], ['b']],
  ['all of its files', 'Море', [0, 1, 2], []],
])(
  'discarding files of an unsent message does not discard the rest: %s',
  async (_, text, discarded, remaining) => {
    const files = ['a', 'b', 'c'].map(unsentFile);
    const unsent = message({ renderText: text, pendingAttachments: files });
    const view = openChat();
    await removeUnsentFiles(
      view,
      unsent,
      discarded.map((index) => files[index]!),
    );
    expect(view.store.getState().staged.map(({ name }) => name)).toEqual(remaining);
    expect(restoreText).toHaveBeenCalledWith(text);
    expect(discardPendingMessage).toHaveBeenCalledWith('chat', 'local');
  },
);

test('a message delivered while its menu was open is edited or deleted instead', async () => {
  const view = openChat([message({ messageId: 'm2' })]);
  await editUnsentMessage(view, message({}));
  expect(view.store.getState().editTarget).toMatchObject({ messageId: 'm2', initialText: 'Привет' });
  await cancelMessage(view, message({}));
  expect(deleteMessageAction).toHaveBeenCalledWith('chat', 'm2');
  expect(view.store.getState().errorLine).toBe('Нет прав');
  expect(discardPendingMessage).not.toHaveBeenCalled();
});

const own = message({ messageId: 'own', isOwn: true });
const other = message({ messageId: 'other' });
const call = message({ messageId: 'call', isOwn: true, systemNoticeType: 'CALL' });
const ONLY_FOR_USER = 'Сообщения исчезнут только у вас — у собеседника они останутся.';

test.each([
  [[own], 'Удалить сообщение?', undefined],
  [[call], 'Удалить сообщение?', ONLY_FOR_USER],
  [[other, call], 'Удалить 2 сообщения?', ONLY_FOR_USER],
  [[own, own, other], 'Удалить 3 сообщения?', 'Ваши сообщения удалятся у всех, чужие — только у вас.'],
  [Array<MessageRow>(11).fill(own), 'Удалить 11 сообщений?', undefined],
  [Array<MessageRow>(21).fill(own), 'Удалить 21 сообщение?', undefined],
])('the deletion prompt says how many messages disappear, and for whom (%#)', (rows, title, text) => {
  confirmDeleteSelection(openChat(), rows);
  expect(useAppAlertStore.getState().queue).toMatchObject([{ title, message: text }]);
});

test('in a group, the deletion prompt says that other members keep the messages', () => {
  confirmDeleteSelection(openChat([], { detail: { type: 'group' } as ConversationDetail }), [other]);
  expect(useAppAlertStore.getState().queue[0]?.message).toContain('у других они останутся');
});

test('confirming a deletion ends the selection without waiting for the server', () => {
  const deleteMessagesAction = vi.fn(() => new Promise<never>(() => {}));
  useMessageStore.setState({ deleteMessagesAction });
  const view = openChat([], { selectedIds: new Set(['own']) });
  confirmDeleteSelection(view, [own]);
  useAppAlertStore.getState().queue[0]!.buttons[1]!.onPress!();
  expect(deleteMessagesAction).toHaveBeenCalledOnce();
  expect(view.store.getState().selectedIds).toBeNull();
});

test('a deletion that fails because the device is full shows an error', async () => {
  const full = new Error('database or disk is full');
  useMessageStore.setState({ deleteMessagesAction: () => Promise.reject(full) });
  const view = openChat();
  confirmDeleteSelection(view, [own]);
  useAppAlertStore.getState().queue[0]!.buttons[1]!.onPress!();
  await vi.waitFor(() => expect(view.store.getState().errorLine).toBe('На устройстве закончилось место'));
});

test('an unsent message that cannot be recalled because the device is full stays in place, with an error', async () => {
  discardPendingMessage.mockRejectedValueOnce(new Error('database or disk is full'));
  const view = openChat();
  await editUnsentMessage(view, message({}));
  expect(view.store.getState().errorLine).toBe('На устройстве закончилось место');
  expect(restoreText).not.toHaveBeenCalled();
});

test('several messages are copied in order, each with its time and author', async () => {
  const anna = { id: 'anna', username: 'anna_k', displayName: 'Анна' };
  const detail = { type: 'direct', participant: anna } as ConversationDetail;
  const view = openChat([], { detail, selectedIds: new Set(['a', 'b']) });
  const createdAt = new Date(2026, 0, 5, 9, 7).toISOString();
  await copySelection(view, [
    message({ messageId: 'b', sequence: '10', createdAt, isOwn: true, renderText: '[b]Да[/b]' }),
    message({ messageId: 'a', sequence: '9', createdAt, senderId: 'anna', renderText: 'Идём?' }),
  ]);
  expect(await clipboard.getClipboard()).toBe('[05.01, 09:07] @anna_k: Идём?\n\n[05.01, 09:07] Вы: Да');
  expect(view.store.getState().selectedIds).toBeNull();
});

test('messages stay selected if copying fails', async () => {
  vi.spyOn(clipboard, 'setClipboard').mockRejectedValueOnce(new Error('not allowed'));
  const view = openChat([], { selectedIds: new Set(['own']) });
  await copySelection(view, [own]);
  expect(view.store.getState()).toMatchObject({
    selectedIds: new Set(['own']),
    errorLine: 'Не удалось скопировать',
  });
});

test('copying a voice message copies its transcript if that is expanded', async () => {
  const voice = (attachmentId: string) => ({ attachmentId }) as MessageAttachment;
  const attachments = ['first', 'closed', 'failed', 'second'].map(voice);
  useTranscriptionStore.setState({
    byAttachmentId: {
      first: { status: 'done', text: 'Иду.' },
      closed: { status: 'done', text: 'Нет.' },
      failed: { status: 'failed' },
      second: { status: 'done', text: 'Уже близко.' },
    },
    open: { first: true, closed: false, failed: true, second: true },
  });
  await copySelection(openChat(), [message({ renderText: '', attachments })]);
  expect(await clipboard.getClipboard()).toBe('Иду.\n\nУже близко.');
});

test.each([
  [200, null, ['m3', 'm1']],
  [403, 'Не удалось закрепить сообщение (403: только для админов)', ['m1']],
])('a message is pinned only if the server accepts it: %d', async (status, errorLine, pins) => {
  vi.stubGlobal('fetch', async () => Response.json({ message: 'только для админов' }, { status }));
  const detail = { pinnedMessages: [{ messageId: 'm1' }] } as ConversationDetail;
  const view = openChat([], { detail });
  await togglePin(view, message({ messageId: 'm3' }));
  const state = view.store.getState();
  expect(state.errorLine).toBe(errorLine);
  expect(state.detail?.pinnedMessages?.map(({ messageId }) => messageId)).toEqual(pins);
});

test.each([
  ['one message', (view: ChatView) => unpin(view, 'm1')],
  ['all messages', unpinAll],
])('the error about unpinning %s disappears when a retry succeeds', async (_, tryToUnpin) => {
  const view = openChat();
  vi.stubGlobal('fetch', async () => Response.json({}, { status: 403 }));
  await tryToUnpin(view);
  expect(view.store.getState().errorLine).toMatch('Не удалось открепить');
  vi.stubGlobal('fetch', async () => Response.json({}));
  await tryToUnpin(view);
  expect(view.store.getState().errorLine).toBeNull();
});

test('closing the comments of a channel post explains how to prevent new ones', () => {
  const detail = { isChannel: true, discussionsEnabled: true } as ConversationDetail;
  closeDiscussion(openChat([], { detail }), message({ messageId: 'm1' }));
  expect(useAppAlertStore.getState().queue.at(-1)!.message).toContain('в настройках канала');
});

test('irreversible actions that affect everyone require confirmation', async () => {
  const disableMessageDiscussion = vi.fn(async () => {});
  const setReaction = vi.fn(async () => {});
  useMessageStore.setState({ disableMessageDiscussion, setReaction });
  const view = openChat();
  for (const [closeForAll, request] of [
    [closeDiscussion, disableMessageDiscussion],
    [handleStopPoll, setReaction],
  ] as const) {
    useAppAlertStore.setState({ queue: [] });
    closeForAll(view, message({ messageId: 'm1' }));
    expect(request).not.toHaveBeenCalled();
    const [question] = useAppAlertStore.getState().queue;
    question!.buttons.at(-1)!.onPress?.(undefined);
    await vi.waitFor(() => expect(request).toHaveBeenCalledOnce());
  }
});
