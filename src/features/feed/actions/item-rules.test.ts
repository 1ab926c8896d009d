import { expect, test } from 'vitest';
import { encodeLocationMessage } from '@/model/contents/location';
import { encodePollMessage } from '@/model/contents/poll';
import type { FeedItem, FeedSource } from '@/model/types/feed';
import {
  type FeedReplyRoute,
  feedHasComments,
  feedReplyRoute,
  feedSnippet,
  getForwardedText,
} from './item-rules';

const item = (fields: Partial<FeedItem>) =>
  ({ kind: 'contacts', senderId: 'anna', text: null, attachments: [], poll: null, ...fields }) as FeedItem;
const source = (fields: Partial<FeedSource> = {}) => fields as FeedSource;

test.each<[string, Partial<FeedItem>, FeedSource | undefined, FeedReplyRoute | null]>([
  ['to the author of a post', {}, source(), 'author'],
  ['nowhere for the user’s own post', { senderId: 'me' }, source(), null],
  ['nowhere if the source is unknown', {}, undefined, null],
  ['nowhere for a system notice', { kind: 'system', senderId: null }, source({ isMember: true }), null],
  ['to the chat with a bot', { kind: 'bot' }, source(), 'conversation'],
  ['to the group if the user is a member', { kind: 'group' }, source({ isMember: true }), 'conversation'],
  ['to the author if the user is not in the group', { kind: 'group' }, source(), 'author'],
  ['nowhere if a channel has no comments', { kind: 'channel' }, source({ isMember: true }), null],
  ['to the comments of a channel', { kind: 'channel' }, source({ discussionsEnabled: true }), 'comments'],
  [
    'to existing comments even if the channel no longer allows them',
    { kind: 'channel', discussionConversationId: 'd' },
    source(),
    'comments',
  ],
])('a reply goes %s', (_name, fields, feedSource, route) => {
  expect(feedReplyRoute(item(fields), feedSource, 'me')).toBe(route);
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
])('in a snippet, %s', (_name, text, snippet) => {
  expect(feedSnippet(item({ text }))).toBe(snippet);
});

test('a forwarded entry keeps its poll or location, and its text takes precedence over the stored message', () => {
  const poll = { question: 'Когда?', description: null, options: [], multiple: false, showVoters: true };
  const location = encodeLocationMessage({ latitude: 55.75, longitude: 37.62 });
  expect(getForwardedText(item({ poll, text: '📊 Когда?' }), null)).toBe(encodePollMessage(poll));
  expect(getForwardedText(item({ text: null }), location)).toBe(location);
  expect(getForwardedText(item({ text: 'новые слова' }), 'старые слова')).toBe('новые слова');
});
