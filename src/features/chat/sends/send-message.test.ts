import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import { setDecoyMode } from '@/core/current-account';
import * as previews from '@/features/media/picking/previews';
import type { StagedAttachment } from '@/features/media/picking/staged-files';
import { encodeAttachmentMessage, type MessageAttachment } from '@/model/contents/attachments';
import type { ConversationDetail } from '@/model/types/chats';
import type { GroupTopic } from '@/model/types/groups';
import type { Space } from '@/model/types/spaces';
import { upsertMessages, upsertMessageView } from '@/storage/messages';
import { message, signInNewUser } from '@/storage/test-fixtures';
import { useAttachmentTransferStore } from '@/store/attachment-transfer-store';
import { useDraftStore } from '@/store/draft-store';
import { useGroupTopicsStore } from '@/store/group-topics-store';
import { useMessageStore } from '@/store/message-store';
import type { ChangeResult } from '@/store/message-store/types';
import { useSpacesStore } from '@/store/spaces-store';
import type { ChatView, ChatViewState, EditTarget, ReplyTarget } from '../chat-view';
import { handleSendPickedAttachments, handleSendVideoNote } from './send-media';
import { sendComposedText } from './send-message';

vi.mock('expo-router', () => ({ router: {} }));

const sendMessage = vi.fn(async () => 'local');
const editMessage = vi.fn<() => Promise<ChangeResult>>(async () => ({ ok: true }));
const { editMessage: editStoredMessage, editWithFiles } = useMessageStore.getState();
const restoreText = vi.fn();
const reply: ReplyTarget = {
  messageId: 'm1',
  label: 'Анна',
  preview: 'Идём?',
  quote: { start: 0, length: 1 },
};
const edit: EditTarget = {
  messageId: 'm2',
  originalText: 'Было',
  initialText: 'Было',
  existingAttachments: [],
  staged: [],
};
const file: StagedAttachment = { uri: 'blob:1', mime: 'text/plain', name: 'Список.txt', kind: 'file' };

beforeEach(() => {
  vi.clearAllMocks();
  useMessageStore.setState({ sendMessage, editMessage, editWithFiles });
  useDraftStore.setState({ draftsByConversation: {} });
});
afterEach(() => void vi.unstubAllGlobals());

function openChat(state: Partial<ChatViewState> = {}) {
  const view = {
    chatId: 'chat',
    context: () => ({ conversationId: 'chat' }),
    store: createStore(() => ({
      detail: null,
      errorLine: null,
      replyTarget: null,
      editTarget: null,
      staged: [],
      ...state,
    })),
    timeline: {},
    composer: { restoreText },
  } as unknown as ChatView;
  return view;
}

test('a reply ends with the range it quotes in invisible characters, and only the first message is a reply', async () => {
  const view = openChat({ replyTarget: reply });
  const sending = sendComposedText(view, 'Да');
  void sendComposedText(view, 'Ещё');
  await sending;
  expect(sendMessage.mock.calls.map((call: unknown[]) => call.slice(1, 3))).toEqual([
    ['Да\u2063\u200B\u2060\u200C\u2063', 'm1'],
    ['Ещё', null],
  ]);
});

test('after writing in a chat that is still opening and leaving it, later messages stay unread', async () => {
  const opened = Promise.withResolvers<void>();
  useMessageStore.setState({ activeConversationId: 'chat', openConversation: () => opened.promise });
  const view = Object.assign(openChat(), { timeline: null });
  await sendComposedText(view, 'Да');
  const markReadToEnd = vi.fn();
  Object.assign(view, { timeline: { markReadToEnd } });
  useMessageStore.setState({ activeConversationId: null });
  opened.resolve();
  await opened.promise;
  expect(markReadToEnd).not.toHaveBeenCalled();
});

test('files are sent with the next message, once', async () => {
  const view = openChat({ staged: [file] });
  const sending = sendComposedText(view, '');
  void sendComposedText(view, 'Ещё');
  await sending;
  const sent = sendMessage.mock.calls.map((call: unknown[]) => call[4]);
  expect(sent).toContainEqual([expect.objectContaining({ localUri: file.uri, name: file.name })]);
  expect(sent).toContainEqual([]);
});

test('files go to the topic in which they were sent, even if another one opens while they are prepared', async () => {
  const select = (topic: string) => useGroupTopicsStore.setState({ selection: { chat: topic } });
  useGroupTopicsStore.setState({ byChat: { chat: [{ id: 'roof' }, { id: 'garden' }] as GroupTopic[] } });
  const detail = { type: 'group', topicsEnabled: true } as ConversationDetail;
  const view = openChat({ staged: [file], detail });
  select('roof');
  const sending = sendComposedText(view, '');
  select('garden');
  await sending;
  expect(sendMessage.mock.calls.map((call: unknown[]) => call[5])).toMatchObject([{ threadId: 'roof' }]);
});

const SENDS_WITH_FILES: [string, (view: ChatView) => Promise<void>, Partial<ChatViewState>][] = [
  ['a message', (view) => sendComposedText(view, 'Да'), {}],
  ['an edit', (view) => sendComposedText(view, 'Да'), { editTarget: { ...edit, staged: [file] } }],
  [
    'a picked photo',
    (view) => handleSendPickedAttachments(view, [{ ...file, kind: 'image', width: null }], 'Да'),
    {},
  ],
  ['a video', (view) => handleSendVideoNote(view, { uri: 'blob:2', mime: 'video/mp4' }, 3), {}],
];

test.each(SENDS_WITH_FILES)(
  '%s is neither sent nor kept as a draft if another user signs in while its files are being prepared',
  async (_, send, state) => {
    const view = Object.assign(openChat({ staged: [file], ...state }), { composer: null });
    const addFiles = vi.fn(async () => ({ ok: true }) as const);
    useMessageStore.setState({ editWithFiles: addFiles });
    const sending = send(view);
    const stateBefore = view.store.getState();
    signInNewUser();
    await sending;
    expect([sendMessage, addFiles].flatMap((call) => call.mock.calls)).toEqual([]);
    expect(useDraftStore.getState().draftsByConversation).toEqual({});
    expect(view.store.getState()).toBe(stateBefore);
  },
);

test.each(SENDS_WITH_FILES)(
  '%s whose files are being prepared when the decoy PIN is entered is sent once the real chats are back',
  async (_, send, state) => {
    const addFiles = vi.fn(async () => ({ ok: true }) as const);
    useMessageStore.setState({ editWithFiles: addFiles });
    const countSent = () => [sendMessage, addFiles].flatMap((call) => call.mock.calls).length;
    const sending = send(openChat({ staged: [file], ...state }));
    setDecoyMode(true);
    await new Promise((resolve) => setTimeout(resolve));
    expect(countSent()).toBe(0);
    setDecoyMode(false);
    await sending;
    expect(countSent()).toBe(1);
  },
);

test.each([
  ['its topic, while all topics are displayed', undefined, false, 'roof'],
  ['the general thread, if its topic is closed', undefined, true, undefined],
  ['the displayed topic', 'garden', false, 'garden'],
])('a reply goes to %s', async (_, openTopic, closed, threadId) => {
  const topics = [{ id: 'roof', closed }, { id: 'garden' }] as GroupTopic[];
  useGroupTopicsStore.setState({ byChat: { chat: topics }, selection: openTopic ? { chat: openTopic } : {} });
  useMessageStore.setState({
    byConversation: { chat: { rows: [{ messageId: 'm1', threadId: 'roof' }] } as never },
  });
  const detail = { type: 'group', topicsEnabled: true } as ConversationDetail;
  await sendComposedText(openChat({ replyTarget: reply, detail }), 'Да');
  const [options] = sendMessage.mock.calls.map((call: unknown[]) => call[5] as { threadId?: string });
  expect(options!.threadId).toBe(threadId);
});

test.each([
  ['Error code 13: database or disk is full', 'На устройстве закончилось место'],
  ['Error code 10: disk I/O error', 'Не удалось отправить сообщение — попробуйте ещё раз'],
])('after "%s", the text, files and reply target return to the composer', async (message, errorLine) => {
  sendMessage.mockRejectedValueOnce(new Error(message));
  const view = openChat({ replyTarget: reply, staged: [file] });
  await sendComposedText(view, 'Да');
  expect(restoreText).toHaveBeenCalledWith('Да');
  expect(view.store.getState()).toMatchObject({
    replyTarget: reply,
    staged: [file],
    errorLine,
  });
});

test('an edit that the server rejects stays open with its new text', async () => {
  editMessage.mockResolvedValueOnce({ ok: false, error: 'Слишком поздно' });
  const view = openChat({ editTarget: edit });
  await sendComposedText(view, 'Стало');
  expect(view.store.getState()).toMatchObject({
    editTarget: { ...edit, originalText: null, initialText: 'Стало' },
    errorLine: 'Слишком поздно',
  });
});

test('the text of a rejected edit becomes a draft if another message is being edited by then', async () => {
  editMessage.mockResolvedValueOnce({ ok: false, error: 'Слишком поздно' });
  useDraftStore.getState().setDraft('chat', 'Черновик');
  const view = openChat({ editTarget: edit });
  const saving = sendComposedText(view, 'Стало');
  const other = { ...edit, messageId: 'm3' };
  view.store.setState({ editTarget: other });
  await saving;
  expect(view.store.getState().editTarget).toBe(other);
  expect(useDraftStore.getState().draftsByConversation).toEqual({ chat: 'Стало\nЧерновик' });
});

test('an edit whose files fail to upload stays open; if another has started, text and files return to the composer', async () => {
  await upsertMessages([message(1, { messageId: edit.messageId })]);
  const startUpload = vi.fn();
  useAttachmentTransferStore.setState({ startUpload }); // starts nothing, so that the upload fails
  const target = { ...edit, staged: [file] };
  const view = openChat({ editTarget: target });
  await sendComposedText(view, 'Стало');
  expect(startUpload).toHaveBeenCalledOnce();
  expect(editMessage).not.toHaveBeenCalled();
  expect(view.store.getState()).toMatchObject({
    editTarget: { ...target, originalText: null, initialText: 'Стало' },
    errorLine: 'Не удалось загрузить медиа — попробуйте ещё раз',
  });

  const saving = sendComposedText(view, 'Стало');
  const other = { ...edit, messageId: 'm3' };
  view.store.setState({ editTarget: other });
  await saving;
  expect(view.store.getState()).toMatchObject({ editTarget: other, staged: [file] });
  expect(useDraftStore.getState().draftsByConversation).toEqual({ chat: 'Стало' });
});

test.each<[string, Partial<ChatViewState>]>([
  ['an edit', { editTarget: edit }],
  ['an announcement', { detail: { type: 'system', spaceId: 'space' } as ConversationDetail }],
])('the text of %s does not become a draft of a user who signs in meanwhile', async (_, state) => {
  signInNewUser();
  const signInDuring = <T>(request: Promise<T>) => {
    signInNewUser();
    return request;
  };
  vi.stubGlobal('fetch', () => signInDuring(Promise.resolve(new Response('{}'))));
  useMessageStore.setState({ editMessage: (...change) => signInDuring(editStoredMessage(...change)) });
  useSpacesStore.setState({ spaces: [{ id: 'space', myRole: 'OWNER' } as Space] });
  await sendComposedText(Object.assign(openChat(state), { composer: null }), 'Сбор');
  expect(useDraftStore.getState().draftsByConversation).toEqual({});
});

test('an edit is not saved in the account of a user who signs in meanwhile', async () => {
  const saving = sendComposedText(openChat({ editTarget: edit }), 'Стало');
  signInNewUser();
  await saving;
  expect(editMessage).not.toHaveBeenCalled();
});

test('an edit can remove all text only from a message with files', async () => {
  await sendComposedText(openChat({ editTarget: edit }), '');
  expect(editMessage).not.toHaveBeenCalled();
  const existingAttachments = [{ attachmentId: 'a' } as MessageAttachment];
  await sendComposedText(openChat({ editTarget: { ...edit, existingAttachments } }), '');
  expect(editMessage).toHaveBeenCalledOnce();
});

const addedFile = { attachmentId: 'added' };

/** Stores the edited message with an added file. Its chat shows other messages. */
async function storeAddedFile(caption = 'Было') {
  const renderText = encodeAttachmentMessage(caption, [{ ...addedFile, keyB64: 'key' } as MessageAttachment]);
  const view = { messageId: edit.messageId, conversationId: 'chat', renderText, decodedAt: '' };
  await upsertMessageView({ ...view, decodeStatus: 'decoded' });
}

test('an edit keeps the files that the message has by then', async () => {
  signInNewUser();
  await storeAddedFile();
  const existingAttachments = [{ attachmentId: 'deleted' } as MessageAttachment];
  await sendComposedText(openChat({ editTarget: { ...edit, existingAttachments } }), 'Стало');
  expect(editMessage.mock.lastCall).toMatchObject([{}, edit.messageId, 'Стало', [addedFile]]);
});

test.each(['Было', ''])(
  'an edit that does not change the text keeps the one that the message has by then: «%s»',
  async (caption) => {
    signInNewUser();
    const save = vi.fn(editMessage);
    useMessageStore.setState({ editWithFiles: save });
    await storeAddedFile(caption);
    const target = { ...edit, originalText: 'Раньше' };
    await sendComposedText(openChat({ editTarget: target }), 'Раньше');
    expect(editMessage).not.toHaveBeenCalled();
    const view = openChat({ editTarget: { ...target, staged: [file] } });
    save.mockResolvedValueOnce({ ok: false, error: 'Не удалось' });
    for (let attempt = 0; attempt < 2; attempt++) {
      await sendComposedText(view, 'Раньше');
      expect(save.mock.lastCall).toMatchObject([
        {},
        edit.messageId,
        caption,
        [addedFile],
        [{ name: file.name }],
      ]);
    }
    expect(save).toHaveBeenCalledTimes(2);
  },
);

test('an edit keeps files that were added while its own were being prepared', async () => {
  signInNewUser();
  const save = vi.fn(editMessage);
  useMessageStore.setState({ editWithFiles: save });
  vi.spyOn(previews, 'compressImageForSend').mockImplementationOnce(async (image) => {
    await storeAddedFile();
    return image;
  });
  const image: StagedAttachment = { ...file, kind: 'image' };
  await sendComposedText(openChat({ editTarget: { ...edit, staged: [image] } }), 'Стало');
  expect(save.mock.lastCall).toMatchObject([{}, edit.messageId, 'Стало', [addedFile], [{ name: file.name }]]);
});

test.each([
  ['MEMBER', '/noty', 200, 'Отправлять уведомления могут только владелец и администраторы пространства'],
  ['OWNER', '/NOTY ', 200, 'Введите текст уведомления после /noty'],
  ['MEMBER', 'Сбор', 200, 'Отправлять уведомления могут только владелец и администраторы пространства'],
  ['OWNER', '/noty  Сбор', 500, 'Не удалось отправить уведомление — попробуйте ещё раз'],
  ['OWNER', 'Сбор', 500, 'Не удалось отправить уведомление — попробуйте ещё раз'],
  ['ADMIN', '/noty Сбор', 200, null],
  ['OWNER', 'Сбор', 200, null],
])(
  'when a %s announces "%s" and the server returns %d, the error is %j',
  async (myRole, text, status, errorLine) => {
    const request = vi.fn(async () => new Response('{}', { status }));
    vi.stubGlobal('fetch', request);
    useSpacesStore.setState({ spaces: [{ id: 'space', myRole } as Space] });
    const view = openChat({ detail: { type: 'system', spaceId: 'space' } as ConversationDetail });
    await sendComposedText(view, text);
    expect(view.store.getState().errorLine).toBe(errorLine);
    expect(restoreText.mock.calls).toEqual(errorLine ? [[text]] : []);
    if (!errorLine) {
      const [url, { body }] = request.mock.calls[0] as unknown as [string, RequestInit];
      expect(url).toMatch(/\/spaces\/space\/announce\?once=/);
      expect(body).toBe('{"text":"Сбор"}');
    }
    expect(sendMessage).not.toHaveBeenCalled();
  },
);
