import { act, createElement } from 'react';
import { createRoot, type Root } from 'test-renderer';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import { notifyInboxApplied } from '@/messaging/inbox-sync';
import { emitChannelEvent } from '@/session/server-events';
import { useCloseRemovedChats } from '@/shell/use-close-removed-chats';
import { upsertLocalConversation } from '@/storage/conversations';
import { getLocalDb } from '@/storage/local-db';
import {
  clearMessageDiscussion,
  updateMessageDeleted,
  updateMessageDiscussion,
  upsertMessages,
  writeViews,
} from '@/storage/messages';
import { chat, message, signInNewUser } from '@/storage/test-fixtures';
import { useAppAlertStore } from '@/store/alert-store';
import { useDraftStore } from '@/store/draft-store';
import { useWidePaneStore } from '@/store/layout-store';
import { useMediaToastStore } from '@/store/media-toast-store';
import { viewOf } from '@/store/message-store/decode';
import { type ChatView, ChatViewContext, type ChatViewState } from '../chat-view';
import { useDiscussionParent } from './use-discussion-parent';
import { useLeaveClosedComments } from './use-leave-closed-comments';
import { useOfferUnsentText } from './use-offer-unsent-text';

vi.mock('expo-router', () => ({
  router: {},
  useIsFocused: () => true,
  useRouter: () => ({}),
  useGlobalSearchParams: () => ({}),
}));
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
vi.stubGlobal('fetch', async () => Response.json({}, { status: 404 }));

const post = message(1, { cryptoFormat: 'STUB_V1', discussionConversationId: 'comments' });
const storeText = (renderText: string) => writeViews([viewOf(post, { renderText, decodeStatus: 'decoded' })]);

function Comments() {
  useCloseRemovedChats();
  useLeaveClosedComments(useDiscussionParent(), { fromPush: false, fromFeed: false });
  useOfferUnsentText();
  return null;
}

let root: Root;
let view: ChatView;
const getPostText = () => view.store.getState().discussionParent?.row.renderText;

beforeEach(async () => {
  signInNewUser();
  await upsertMessages([post]);
  await storeText('Встреча в шесть');
  useWidePaneStore.getState().select('comments');
  const detail = { id: 'comments', type: 'group', isDiscussionThread: true };
  const store = createStore(() => ({ detail, discussionParent: null, loadError: null }) as ChatViewState);
  view = { chatId: 'comments', embedded: true, store } as ChatView;
  root = createRoot();
  await act(async () =>
    root.render(createElement(ChatViewContext, { value: view }, createElement(Comments))),
  );
  await vi.waitFor(() => expect(getPostText()).toBe('Встреча в шесть'));
});
afterEach(() => act(async () => root.unmount()));

test('the channel of a post is known even if no list contains it', async () => {
  await upsertLocalConversation(chat({ type: 'group', isChannel: true, archived: true }));
  await storeText('Встреча в семь');
  await vi.waitFor(() => expect(view.store.getState().discussionParent?.chat?.isChannel).toBe(true));
});

test('comments show the current version of their post', async () => {
  await storeText('Встреча в семь');
  await vi.waitFor(() => expect(getPostText()).toBe('Встреча в семь'));
});

/** Deletes the post without an event, while its chat is not open. */
async function deleteWithoutEvent() {
  const db = await getLocalDb();
  await db.run('UPDATE local_messages SET deletedAt = ? WHERE messageId = ?', ['2026', post.messageId]);
  emitChannelEvent('connected', undefined);
}

test.each([
  ['their post is deleted', () => updateMessageDeleted(post.messageId, '2026'), 'chat'],
  ['their post was deleted while the device was offline', deleteWithoutEvent, 'chat'],
  ['they are removed from their post', () => clearMessageDiscussion(post.messageId), 'chat'],
  ['other comments replace them', () => updateMessageDiscussion(post.messageId, 'others', 0), 'chat'],
  [
    'the chat of their post no longer exists',
    async () => notifyInboxApplied([], [post.conversationId]),
    null,
  ],
])('comments close when %s', async (_, change, openChatId) => {
  await act(change);
  await vi.waitFor(() => expect(useWidePaneStore.getState().chatId).toBe(openChatId));
  expect(useMediaToastStore.getState()).toMatchObject({ message: 'Комментарии закрыты' });
});

test('when comments close, the user can copy their unfinished text', async () => {
  useDraftStore.getState().setDraft('comments', 'Я [b]опоз[/b]');
  await act(() => clearMessageDiscussion(post.messageId));
  await vi.waitFor(() => expect(useAppAlertStore.getState().queue).toMatchObject([{ message: 'Я опоз' }]));
});

test('a user who is removed from a group while writing can copy their unfinished text', async () => {
  view.store.setState({ detail: { id: 'comments', type: 'group' } as ChatViewState['detail'] });
  useDraftStore.getState().setDraft('comments', 'Отчёт за год');
  await act(async () => notifyInboxApplied([], ['comments']));
  expect(useAppAlertStore.getState().queue.at(-1)).toMatchObject({
    title: 'Сообщение не отправлено',
    message: 'Отчёт за год',
  });
});

test("a comment can be copied even if only the removal of the post's chat is reported", async () => {
  useDraftStore.getState().setDraft('comments', 'Я опоз');
  await act(async () => notifyInboxApplied([], [post.conversationId]));
  expect(useAppAlertStore.getState().queue).toMatchObject([
    { title: 'Комментарий не отправлен', message: 'Я опоз' },
  ]);
});
