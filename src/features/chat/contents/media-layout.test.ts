import { expect, test } from 'vitest';
import type { AttachmentKind, MessageAttachment } from '@/model/contents/attachments';
import type { MessageRow } from '@/model/types/timeline';
import { getFilesHeight, getMediaLayout } from './media-layout';

const message = (kinds: AttachmentKind[], fields: Partial<MessageRow> = {}) =>
  ({
    attachments: kinds.map((kind) => ({ kind, name: 'a', mime: '' }) as MessageAttachment),
    pendingAttachments: [],
    renderText: null,
    ...fields,
  }) as unknown as MessageRow;

const ALBUM: AttachmentKind[] = ['image', 'image', 'image'];

test.each<[string, MessageRow, string]>([
  ['an image', message(['image']), 'top sides wide time'],
  ['an image with a caption', message(['image'], { renderText: 'Закат' }), 'top sides wide'],
  ['a forwarded image', message(['image'], { forwardedFromSenderId: 'u' }), ''],
  ['an album', message(ALBUM), 'top sides wide time'],
  ['an album sent as a reply', message(ALBUM, { replyToMessageId: 'm' }), 'sides wide time'],
  ['an album with a document', message([...ALBUM, 'file']), 'top sides wide'],
  ['an image with a document', message(['image', 'file']), 'top sides wide time'],
  ['a video', message(['video']), 'top sides wide'],
  ['two videos', message(['video', 'video']), 'top sides'],
  ['a document', message(['file']), ''],
])('%s', (_, row, expected) => {
  const { isAtTop, isAtSides, isWide, hasTimeOverlay } = getMediaLayout(row);
  const all = { top: isAtTop, sides: isAtSides, wide: isWide, time: hasTimeOverlay };
  expect(
    Object.entries(all)
      .flatMap(([name, isSet]) => (isSet ? name : []))
      .join(' '),
  ).toBe(expected);
});

test('at most ten images are displayed together', () => {
  const layout = getMediaLayout(message(Array<AttachmentKind>(12).fill('image')));
  expect(layout.images).toHaveLength(10);
  expect(getFilesHeight(layout, 310)).toBeLessThan(310);
});
