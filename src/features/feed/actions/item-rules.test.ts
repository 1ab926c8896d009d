import { expect, test } from 'vitest';
import { encodeLocationMessage } from '@/model/contents/location';
import { encodePollMessage } from '@/model/contents/poll';
import type { FeedItem, FeedSource } from '@/model/types/feed';
import {
  type FeedReplyRoute,
  feedHasComments,
  feedReplyRoute,
  feedSnippet,
  forwardedText,
} from './item-rules';

const item = (fields: Partial<FeedItem>) =>
  ({ kind: 'contacts', senderId: 'anna', text: null, attachments: [], poll: null, ...fields }) as FeedItem;
const source = (fields: Partial<FeedSource> = {}) => fields as FeedSource;

test.each<[string, Partial<FeedItem>, FeedSource | undefined, FeedReplyRoute | null]>([
  ['a post goes to its author', {}, source(), 'author'],
  ['the user’s own post has none', { senderId: 'me' }, source(), null],
  ['a post without a known source has none', {}, undefined, null],
  ['a notice', { kind: 'system', senderId: null }, source({ isMember: true }), null],
  ['a bot’s message', { kind: 'bot' }, source(), 'conversation'],
  ['a group’s message, for its members', { kind: 'group' }, source({ isMember: true }), 'conversation'],
  ['a group’s message, for others', { kind: 'group' }, source(), 'author'],
  ['a channel without comments', { kind: 'channel' }, source({ isMember: true }), null],
  ['a channel with comments', { kind: 'channel' }, source({ discussionsEnabled: true }), 'comments'],
  [
    'comments that were started earlier',
    { kind: 'channel', discussionConversationId: 'd' },
    source(),
    'comments',
  ],
])('reply route: %s', (_name, fields, from, route) => {
  expect(feedReplyRoute(item(fields), from, 'me')).toBe(route);
});

test('comments are offered if there are any, or if the channel allows them', () => {
  expect(feedHasComments(item({ discussionCommentCount: 2 }), source())).toBe(true);
  expect(feedHasComments(item({ kind: 'channel' }), source({ discussionsEnabled: true }))).toBe(true);
  expect(feedHasComments(item({ kind: 'group' }), source({ discussionsEnabled: true }))).toBe(false);
  expect(feedHasComments(item({ discussionCommentCount: 2 }), undefined)).toBe(false);
});

test.each([
  ['a short text stays whole', 'я'.repeat(140), 'я'.repeat(140)],
  ['a long text is truncated', 'я'.repeat(141), `${'я'.repeat(140)}…`],
  ['no emoji is split', `${'я'.repeat(139)}👍👍`, `${'я'.repeat(139)}…`],
])('a snippet: %s', (_name, text, snippet) => {
  expect(feedSnippet(item({ text }))).toBe(snippet);
});

test('forwarding keeps the type of the content', () => {
  const poll = { question: 'Когда?', description: null, options: [], multiple: false, showVoters: true };
  const location = encodeLocationMessage({ latitude: 55.75, longitude: 37.62 });
  expect(forwardedText(item({ poll, text: '📊 Когда?' }), null)).toBe(encodePollMessage(poll));
  expect(forwardedText(item({ text: null }), location)).toBe(location);
  expect(forwardedText(item({ text: 'новые слова' }), 'старые слова')).toBe('новые слова');
});
