import { expect, test } from 'vitest';
import type { MessageAttachment } from '@/model/contents/attachments';
import { appendQuoteRange } from '@/model/quote-range';
import { classifyAttachment, extractEntries, extractLinks } from './classify';

const FILE: MessageAttachment = {
  attachmentId: 'a',
  keyB64: 'k',
  name: 'a',
  mime: 'image/png',
  size: 1,
  plainSize: 1,
};

test.each([
  [{ kind: 'image' }, 'media'],
  [{ kind: 'file' }, 'files'],
  [{ kind: 'video_note', mime: 'video/mp4' }, 'voice'],
  [{ kind: 'audio', waveform: [1] }, 'voice'],
  [{ kind: 'audio', waveform: [] }, 'music'],
  [{ kind: 'file', name: 'Песня.mp3', mime: 'application/octet-stream' }, 'music'],
] as const)('%o belongs to %s', (details, tab) => {
  expect(classifyAttachment({ ...FILE, ...(details as Partial<MessageAttachment>) })).toBe(tab);
});

test('links lose trailing punctuation, and duplicates are listed once', () => {
  const text = 'Вот (https://a.ru/x?y=1). И www.b.ru, и ещё раз https://a.ru/x?y=1! «https://c.ru» www.';
  expect(extractLinks(text)).toEqual(['https://a.ru/x?y=1', 'www.b.ru', 'https://c.ru']);
});

test('a link behind a word is listed with its URL, and forwarded with the original text', () => {
  const markup = '[b]Озеро[/b]: [url=https://example.com/lake]посмотрите[/url] и [i]https://a.ru[/i]';
  const message = { messageId: 'm', senderId: 'anna', createdAt: '', sequence: '1' };
  const renderText = appendQuoteRange(markup, { start: 1, length: 2 });
  const entries = extractEntries('chat', { ...message, renderText, decodeStatus: 'decoded' });
  expect(entries.map(([tab, { url, text }]) => [tab, url, text])).toEqual([
    ['links', 'https://example.com/lake', markup],
    ['links', 'https://a.ru', markup],
  ]);
});

test('a message full of links lists only the first hundred', () => {
  const renderText = Array.from({ length: 300 }, (_, n) => `www.${n}.ru`).join(' ');
  const message = { messageId: 'm', senderId: 'anna', createdAt: '', sequence: '1', renderText };
  expect(extractEntries('chat', { ...message, decodeStatus: 'decoded' })).toHaveLength(100);
});
