import { afterEach, expect, jest, test } from '@jest/globals';
import { cleanup, fireEvent, render, screen, userEvent } from '@testing-library/react-native/pure';
import { FeedCard } from '@/features/feed/card/feed-card';
import type { FeedItem } from '@/model/types/feed';
import { openStoredFile } from '@/platform/stored-files';

const TEXT = 'Костёр разводят вдвоём: один говорит. '.repeat(10);
const LINE_LENGTH = 20;

const createPhoto = (digit: number) => ({
  attachmentId: `${digit}0000000-0000-4000-8000-000000000000`,
  name: 'photo.jpg',
  mime: 'image/jpeg',
  keyB64: '',
  size: 100,
  plainSize: 50,
});

const ITEM: FeedItem = {
  messageId: 'message',
  conversationId: 'chat',
  sequence: '1',
  senderId: 'anna',
  createdAt: '2026-12-23T12:00:00.000Z',
  editedAt: null,
  kind: 'contacts',
  text: TEXT,
  attachments: [1, 2, 3].map(createPhoto),
  poll: null,
  botMarkup: null,
  systemNoticePayload: null,
  decodeStatus: 'decoded',
  reactions: [],
  discussionConversationId: null,
  discussionCommentCount: null,
  feedToContacts: true,
  feedSpaceIds: [],
};

afterEach(cleanup); // images are still animating

test('an expanded text flows around its photos, using the lines that the phone has measured', async () => {
  for (const { attachmentId, name } of ITEM.attachments) {
    const file = await openStoredFile(`attachments/${attachmentId}-${name}`);
    await file.write(0, Uint8Array.of(1));
    await file.close();
  }
  const noop = () => {};
  await render(<FeedCard item={ITEM} conversation={undefined} onReply={noop} onPickReaction={noop} />);
  screen.getByText('+2');
  await userEvent.setup().press(screen.getByText('Развернуть'));
  const [, measuredText] = screen.getAllByText(TEXT.trim(), { includeHiddenElements: true });
  const lines = (TEXT.match(new RegExp(`.{1,${LINE_LENGTH}}`, 'g')) ?? []).map((text) => ({
    text,
    height: 21,
  }));
  await fireEvent(measuredText!.parent!, 'textLayout', { nativeEvent: { lines } });

  // Three photos are as high as 13 lines.
  await screen.findByText(TEXT.slice(0, 13 * LINE_LENGTH).trim());
  screen.getByText(TEXT.slice(13 * LINE_LENGTH).trim());
  expect(screen.queryByText('+2')).toBeNull();
});

test('only valid usernames become links', async () => {
  const text = `Зовите @anna, но не @ab и не @${'a'.repeat(33)}`;
  const noop = () => {};
  const item = { ...ITEM, text, attachments: [] };
  await render(<FeedCard item={item} conversation={undefined} onReply={noop} onPickReaction={noop} />);
  expect(screen.getAllByRole('link').map(({ props }) => props.children)).toEqual(['@anna']);
});

test('the age of an entry is exact when it is displayed', async () => {
  const clock = jest.spyOn(Date, 'now').mockReturnValue(Date.parse('2026-12-23T12:01:30.000Z'));
  const item = { ...ITEM, createdAt: '2026-12-23T12:00:30.000Z' };
  const noop = () => {};
  await render(<FeedCard item={item} conversation={undefined} onReply={noop} onPickReaction={noop} />);
  clock.mockRestore();
  screen.getByText(/^1 минуту назад/);
});
