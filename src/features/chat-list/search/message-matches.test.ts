import { expect, test } from 'vitest';
import { encodeAttachmentMessage, type MessageAttachment } from '@/model/contents/attachments';
import { matchMessageTexts } from './message-matches';

const text = (renderText: string, messageId = 'm') => ({
  messageId,
  conversationId: 'c',
  renderText,
  sequence: '1',
  createdAt: '2026-01-01T00:00:00Z',
  senderId: null,
});

const song = {
  attachmentId: 'song',
  keyB64: 'key',
  name: 'track 03.mp3',
  mime: 'audio/mpeg',
  kind: 'audio',
  size: 1,
  plainSize: 1,
  audioArtist: 'Лена и костёр',
  audioTitle: 'Угли',
} as MessageAttachment;

/** Returns the snippet with the match in brackets. */
function search(renderText: string, query: string): string | null {
  const [match] = matchMessageTexts([text(renderText)], query, 1);
  if (!match) return null;
  const { snippet, matchStart: start, matchLength } = match;
  const end = start + matchLength;
  return `${snippet.slice(0, start)}<${snippet.slice(start, end)}>${snippet.slice(end)}`;
}

test.each([
  ['styled text matches across two lines', '[b]До[/b]\n  встречи', 'до вст', '<До вст>речи'],
  ['24 letters before a match are shown', `${'a'.repeat(24)}xyz`, 'XYZ', `${'a'.repeat(24)}<xyz>`],
  ['letters further before a match are cut', `${'a'.repeat(30)}xyz b`, 'xyz', `…${'a'.repeat(24)}<xyz> b`],
  ['an emoji matches in any skin tone', 'ура 👍🏽!', '👍', 'ура <👍🏽>!'],
  ['an emoji is never cut in half', `${'🙂'.repeat(20)}xyz`, 'xyz', `…${'🙂'.repeat(12)}<xyz>`],
  ['longer lower-case letters do not shift the match', 'İİ abc', 'abc', 'İİ <abc>'],
  ['decomposed letters match', 'Мой счёт.pdf'.normalize('NFD'), 'мой счет', '<Мой счёт>.pdf'],
  ['any spaces match, also non-breaking ones', 'и\u00A0ещё', 'и  ещё', '<и ещё>'],
  ['a song matches by its title', encodeAttachmentMessage('', [song]), 'угли', 'Лена и костёр – <Угли>'],
  ['a song matches by its file name', encodeAttachmentMessage('', [song]), 'track', '<track> 03.mp3'],
  ['a text without the query does not match', 'abc', 'd', null],
])('%s', (_, renderText, query, expected) => {
  expect(search(renderText, query)).toBe(expected);
});

test('only the first matches are returned, up to the limit', () => {
  const texts = ['1', '2', '3'].map((id) => text('abc', id));
  expect(matchMessageTexts(texts, 'b', 2).map(({ messageId }) => messageId)).toEqual(['1', '2']);
});
