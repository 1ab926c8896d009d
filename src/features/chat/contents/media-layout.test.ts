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

const REPLY = { replyToMessageId: 'm' };

test.each<[string, string[], MessageRow]>([
  ['an image', ['isAtTop', 'isAtSides', 'isWide', 'hasTimeOverlay'], message(['image'])],
  [
    'an image with a caption',
    ['isAtTop', 'isAtSides', 'isWide'],
    message(['image'], { renderText: 'Закат' }),
  ],
  ['a forwarded image', [], message(['image'], { forwardedFromSenderId: 'u' })],
  ['an album', ['isAtTop', 'isAtSides', 'isWide', 'hasTimeOverlay'], message(ALBUM)],
  ['an album sent as a reply', ['isAtSides', 'isWide', 'hasTimeOverlay'], message(ALBUM, REPLY)],
  ['an album with a document', ['isAtTop', 'isAtSides', 'isWide'], message([...ALBUM, 'file'])],
  [
    'an image with a document',
    ['isAtTop', 'isAtSides', 'isWide', 'hasTimeOverlay'],
    message(['image', 'file']),
  ],
  ['a video', ['isAtTop', 'isAtSides', 'isWide'], message(['video'])],
  ['two videos', ['isAtTop', 'isAtSides'], message(['video', 'video'])],
  ['a document', [], message(['file'])],
])('layout of %s: %j', (_, expected, row) => {
  const { isAtTop, isAtSides, isWide, hasTimeOverlay } = getMediaLayout(row);
  const flags = Object.entries({ isAtTop, isAtSides, isWide, hasTimeOverlay });
  expect(flags.filter(([, isSet]) => isSet).map(([name]) => name)).toEqual(expected);
});

test('at most ten images are displayed together', () => {
  const layout = getMediaLayout(message(Array<AttachmentKind>(12).fill('image')));
  expect(layout.images).toHaveLength(10);
  expect(getFilesHeight(layout, 310)).toBeLessThan(310);
});
