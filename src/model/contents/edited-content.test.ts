import { expect, test } from 'vitest';
import { appendQuoteRange } from '../quote-range';
import { encodeAttachmentMessage } from './attachments';
import { buildEditedContent } from './edited-content';
import { encodeFeedReplyMessage } from './feed-quote';

const file = { attachmentId: 'f', keyB64: 'a2V5', name: 'a.pdf', mime: 'text/plain', size: 2, plainSize: 1 };
const fragment = (text: string) => appendQuoteRange(text, { start: 2, length: 3 });
const quote = { conversationId: 'c', messageId: 'm', authorId: 'a', snippet: 'post' };

test.each([
  ['a text', 'old', [], 'new'],
  ['a text to which a file is added', 'old', [file], encodeAttachmentMessage('new', [file])],
  [
    'files of which one is removed',
    encodeAttachmentMessage('old', [file, file]),
    [file],
    encodeAttachmentMessage('new', [file]),
  ],
  ['files that are all removed', encodeAttachmentMessage('old', [file]), [], 'new'],
  ['a reply to a quoted fragment', fragment('old'), [], fragment('new')],
  ['a reply to a feed post', encodeFeedReplyMessage('old', quote), [], encodeFeedReplyMessage('new', quote)],
  [
    'buttons with fields from a later version',
    ' BOT1 {"t":"old","ik":[[{"t":"A","d":"a"}]],"later":1}',
    [],
    ' BOT1 {"t":"new","ik":[[{"t":"A","d":"a"}]],"later":1}',
  ],
  ['a text that was never decrypted', null, [], 'new'],
])('editing %s replaces only the text and the files', (_, before, files, after) => {
  expect(buildEditedContent(before, 'new', files)).toBe(after);
});

test('an edited text that already contains its quoted fragment keeps only one', () => {
  expect(buildEditedContent(fragment('[ ] old'), fragment('[x] old'), [])).toBe(fragment('[x] old'));
});
