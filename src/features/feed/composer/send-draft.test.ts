import { beforeEach, expect, test, vi } from 'vitest';
import { setDecoyMode } from '@/core/current-account';
import { parsePollMessage } from '@/model/contents/poll';
import type { FeedItem, FeedSource } from '@/model/types/feed';
import type { Space } from '@/model/types/spaces';
import { ApiError } from '@/session/api-client';
import { signInNewUser } from '@/storage/test-fixtures';
import { useAppAlertStore } from '@/store/alert-store';
import { useFeedStore } from '@/store/feed-store';
import { useGroupTopicsStore } from '@/store/group-topics-store';
import { useWidePaneStore } from '@/store/layout-store';
import { useMessageStore } from '@/store/message-store';
import { useSpacesStore } from '@/store/spaces-store';
import { getFeedDraft, useFeedDraftStore } from './feed-draft-store';
import { publishVideoNote, sendDraft } from './send-draft';

const openChatScreen = vi.fn();
vi.mock('expo-router', () => ({ router: {} }));
vi.mock('@/features/navigation/open-forward', () => ({}));
const resolveDirectConversationId = vi.fn(async () => 'direct');
vi.mock('@/features/navigation/open-chat', async (importOriginal) => ({
  ...(await importOriginal<object>()),
  openChatScreen: (...args: unknown[]) => openChatScreen(...args),
}));
vi.mock('@/features/navigation/direct-chats', async (importOriginal) => ({
  ...(await importOriginal<object>()),
  resolveDirectConversationId: () => resolveDirectConversationId(),
}));
vi.mock('@/features/media/picking/prepare', () => ({
  prepareForSend: async (files: unknown[]) => files,
  prepareInAdvance() {},
}));
/** Resolves to the chat that holds the user's posts. */
let response: PromiseWithResolvers<string>;
vi.mock('@/api/feed-api', async (importOriginal) => ({
  ...(await importOriginal<object>()),
  ensureMyFeedConversation: () => response.promise,
}));

const sendMessage = vi.fn(async (..._message: unknown[]) => 'local');
const draftState = () => useFeedDraftStore.getState();
const composer = () => useFeedStore.getState().composer;
const alerts = () => useAppAlertStore.getState().queue.map(({ title, message }) => [title, message]);
const photo = (uri: string) => ({ uri, mime: 'image/png', name: 'a.png', kind: 'image' as const });
const channelPost = { messageId: 'm1', conversationId: 'c1', kind: 'channel', senderId: null } as FeedItem;
const space = (id: string) => ({ id, isLegacy: false }) as Space;

beforeEach(() => {
  signInNewUser();
  response = Promise.withResolvers();
  sendMessage.mockClear();
  openChatScreen.mockClear();
  useMessageStore.setState({ sendMessage, openMessageDiscussion: async () => 'comments' });
  useSpacesStore.setState({ spaces: [space('s1'), space('s2')], spaceNames: {} });
  useFeedStore.getState().setActiveSpace('s1');
});

test('a post started for a space is discarded when the space is removed', () => {
  draftState().write('post', 'Только для своих');
  useFeedStore.getState().setActiveSpace(null);
  useFeedStore.getState().setActiveSpace('s1');
  useSpacesStore.setState({ spaces: [space('s1')] });
  expect(getFeedDraft(null, draftState()).text).toBe('Только для своих');
  useSpacesStore.setState({ spaces: [space('s3')] });
  expect(getFeedDraft(null, draftState()).text).toBe('');
});

test('a post goes to the audience that was shown above it, and later changes stay in the draft', async () => {
  const poll = { poll: { question: 'Куда?', options: ['a', 'b'] } as never, images: [] };
  useFeedStore.getState().openPostComposer();
  draftState().write('post', '\n\nПривет [b]');
  draftState().stage([photo('blob:1')]);
  draftState().setPoll(poll);
  const sending = sendDraft(null);
  void sendDraft(null); // a second tap
  useFeedStore.getState().setActiveSpace('s2');
  draftState().write('post', '\n\nПривет [b] и ещё');
  draftState().stage([photo('blob:2')]);
  response.resolve('mine');
  await sending;

  expect(sendMessage).toHaveBeenCalledTimes(2);
  const [pollPost, textPost] = sendMessage.mock.calls;
  expect(parsePollMessage(pollPost![1] as string)?.question).toBe('Куда?');
  expect(textPost!.slice(4)).toEqual([
    [photo('blob:1')],
    { feedAudience: { toContacts: false, spaceIds: ['s1'] }, resolvesOnceStored: true },
  ]);
  expect(getFeedDraft(null, draftState())).toEqual({
    key: 'post',
    text: 'и ещё',
    staged: [photo('blob:2')],
    poll: null,
  });
  expect(composer().open).toBe(false);
});

test.each([
  [new TypeError('Failed to fetch'), 'Проверьте соединение и попробуйте снова.'],
  [new Error('database or disk is full'), 'На устройстве закончилось место'],
])('after "%s" the post stays unchanged and its sheet stays open', async (error, expectedText) => {
  useFeedStore.getState().openPostComposer();
  draftState().write('post', 'Привет');
  response.reject(error);
  await sendDraft(null);
  expect(alerts()).toEqual([['Не удалось опубликовать', expectedText]]);
  expect([draftState().drafts, draftState().sending, composer().open]).toEqual([
    { post: 'Привет' },
    {},
    true,
  ]);
});

test.each([
  ['another user signs in', 0, () => void signInNewUser()],
  ['the decoy PIN is entered', 1, () => setDecoyMode(true)],
])(
  'a video is not published if %s while it is being prepared; the next post in the real feed gets %d files',
  async (_, fileCount, change) => {
    const publishing = publishVideoNote({ uri: 'blob:video', mime: 'video/mp4' }, 3);
    change();
    useMessageStore.setState({ sendMessage });
    response.resolve('mine');
    await new Promise((resolve) => setTimeout(resolve));
    expect([draftState().staged, alerts()]).toEqual([[], []]);
    setDecoyMode(false);
    await publishing;
    expect(sendMessage).not.toHaveBeenCalled();
    expect([draftState().staged.length, alerts()]).toEqual([fileCount, []]);
  },
);

test('a video whose post is being stored when the decoy PIN is entered is not attached to the next one', async () => {
  const { promise, resolve: finishStoring } = Promise.withResolvers<string>();
  sendMessage.mockReturnValueOnce(promise);
  const publishing = publishVideoNote({ uri: 'blob:video', mime: 'video/mp4' }, 3);
  response.resolve('mine');
  await vi.waitFor(() => expect(sendMessage).toHaveBeenCalled());
  setDecoyMode(true);
  finishStoring('local');
  setDecoyMode(false);
  await publishing;
  expect(draftState().staged).toEqual([]);
});

test('a sent reply opens its chat, keeps the attachments of the next post, and closes only its own sheet', async () => {
  useFeedStore.getState().addSource({ id: 'c1', discussionsEnabled: true } as FeedSource);
  draftState().stage([photo('blob:1')]);
  for (const opensOtherSheet of [false, true]) {
    useFeedStore.getState().openReplyComposer(channelPost);
    draftState().write('m1', 'Да');
    const sending = sendDraft(channelPost);
    if (opensOtherSheet) useFeedStore.getState().openPostComposer();
    await sending;
    expect(composer().open).toBe(opensOtherSheet);
  }
  expect(openChatScreen.mock.calls).toEqual([['comments', { from: 'feed' }]]);
  expect([draftState().drafts, draftState().staged.length]).toEqual([{}, 1]);
  expect(useFeedStore.getState().repliedIds).toEqual({ m1: true });
});

test('a sent reply does not navigate away from a chat opened meanwhile', async () => {
  useFeedStore.getState().addSource({ id: 'c1', discussionsEnabled: true } as FeedSource);
  draftState().write('m1', 'Да');
  const sending = sendDraft(channelPost);
  useWidePaneStore.getState().select('another');
  await sending;
  expect(sendMessage).toHaveBeenCalledOnce();
  expect(openChatScreen).not.toHaveBeenCalled();
});

test('a reply goes to the topic of the message', async () => {
  useFeedStore.getState().addSource({ id: 'c1', type: 'GROUP', isMember: true } as FeedSource);
  const topicMessage: FeedItem = { ...channelPost, kind: 'group', threadId: 'route' };
  draftState().write('m1', 'Вдоль берега');
  await sendDraft(topicMessage);
  expect(
    sendMessage.mock.calls.map(([, , replyToMessageId, , , options]) => [replyToMessageId, options]),
  ).toEqual([['m1', { threadId: 'route', resolvesOnceStored: true }]]);
  expect(useGroupTopicsStore.getState().selection).toEqual({ c1: 'route' });
});

test('a reply blocked by parental control explains why', async () => {
  useFeedStore.getState().addSource({ id: 'c1' } as FeedSource);
  resolveDirectConversationId.mockRejectedValueOnce(
    new ApiError(403, { message: 'PARENTAL_CONTROL_RESTRICTED' }),
  );
  draftState().write('m1', 'Да');
  await sendDraft({ ...channelPost, kind: 'contacts', senderId: 'anna' });
  expect(alerts()).toEqual([
    [
      'Ограничение родительского контроля',
      'Родителю отправлен запрос. Написать можно будет после его одобрения.',
    ],
  ]);
  expect(draftState().drafts).toEqual({ m1: 'Да' });
});

test('a reply to an entry that no longer accepts replies shows an error and keeps its text', async () => {
  useFeedStore.getState().openReplyComposer(channelPost);
  draftState().write('m1', 'Да');
  await sendDraft(channelPost);
  expect(alerts()).toEqual([['Не удалось отправить', 'На эту запись больше нельзя ответить.']]);
  expect([draftState().drafts, composer().open]).toEqual([{ m1: 'Да' }, true]);
});
