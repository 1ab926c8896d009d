import { beforeEach, expect, test, vi } from 'vitest';
import { setActiveAccountScope } from '@/core/account-scope';
import { encodeAttachmentMessage, type MessageAttachment } from '@/model/contents/attachments';

const invokeBot = vi.hoisted(() => vi.fn(async (_chat: string, _call: { botUserId: string }) => {}));
const getPublicProfileByUsername = vi.hoisted(() =>
  vi.fn(async (username: string) => ({ id: `id-${username}`, isBot: username !== 'anna' })),
);
const chat = vi.hoisted(() => ({ current: {} }));
vi.mock('@/api/bot-platform-api', () => ({
  invokeBot,
  getBotInfo: async (id: string) => ({ guestEnabled: id !== 'id-closed' }),
}));
vi.mock('@/api/users-api', () => ({ getPublicProfileByUsername }));
vi.mock('@/api/spaces-api', () => ({
  getSpaceMembers: async () => [{ user: { id: 'space-bot', username: 'Helper', isBot: true } }],
}));
vi.mock('@/storage/conversations', () => ({
  getLocalConversation: async () => chat.current,
  listLocalConversationMembers: async () => [{ user: { username: 'Member_Bot' } }],
}));

const { invokeMentionedSpaceBots } = await import('./mentioned-bots');

/** A mention in a file name does not invoke a bot. */
const FILE = { attachmentId: 'f', name: 'Ответ @word.txt', kind: 'file' } as MessageAttachment;
const GROUP = { type: 'group', spaceId: 'team', isChannel: false };

beforeEach(() => {
  setActiveAccountScope(null);
  setActiveAccountScope('igor');
  vi.clearAllMocks();
});

test.each([
  ['@helper и (@Word) и @word', GROUP, ['space-bot', 'id-word']],
  [`почта@word, @ab, @${'x'.repeat(33)}`, GROUP, []],
  ['@anna @closed @member_bot', GROUP, []],
  ['@one @two @three @four @helper', GROUP, ['id-one', 'id-two', 'id-three', 'space-bot']],
  [encodeAttachmentMessage('@helper, что это?', [FILE]), GROUP, ['space-bot']],
  ['[b]@word[/b] и @[i]two[/i]', GROUP, ['id-word', 'id-two']],
  ['@helper', { ...GROUP, isChannel: true }, []],
  ['@echo @word', { type: 'direct', participantUsername: 'Echo' }, ['id-word']],
])('the message %j in the chat %j invokes the bots %j', async (text, conversation, invoked) => {
  chat.current = conversation;
  await invokeMentionedSpaceBots('chat', 'message', text);
  expect(invokeBot.mock.calls.map(([, { botUserId }]) => botUserId)).toEqual(invoked);
});

test('a user name is looked up once, and after a failure, no further bots are invoked and no error is thrown', async () => {
  chat.current = GROUP;
  invokeBot.mockRejectedValueOnce(new Error('device offline'));
  await invokeMentionedSpaceBots('chat', 'message', '@word @two');
  expect(invokeBot).toHaveBeenCalledTimes(1);
  await invokeMentionedSpaceBots('chat', 'message', '@WORD');
  expect(getPublicProfileByUsername).toHaveBeenCalledTimes(1);
});
