import { expect, test } from 'vitest';
import type { MessageAttachment } from '@/model/contents/attachments';
import { encodePollMessage } from '@/model/contents/poll';
import { parseAttachmentMessage } from '@/model/message-content';
import { buildAttachmentContent } from './attachments';

const image = (attachmentId: string): MessageAttachment => ({
  attachmentId,
  keyB64: 'a2V5',
  name: 'image.png',
  mime: 'image/png',
  size: 20,
  plainSize: 10,
});

test('the uploaded images of a poll go to the options that wait for one', () => {
  const draft = encodePollMessage({
    question: 'Куда?',
    description: null,
    options: [{ text: 'Море', hasImage: true }, { text: 'Дом' }, { text: 'Горы', hasImage: true }],
    multiple: false,
    showVoters: true,
  });
  const sent = buildAttachmentContent(draft, [image('sea'), image('hills')]);
  const options = parseAttachmentMessage(sent).poll?.options ?? [];
  expect(options.map(({ image, hasImage }) => [image?.attachmentId, hasImage])).toEqual([
    ['sea', undefined],
    [undefined, undefined],
    ['hills', undefined],
  ]);
});
