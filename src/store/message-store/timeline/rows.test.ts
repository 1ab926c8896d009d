import { expect, test } from 'vitest';
import type { MessageRow } from '@/model/types/timeline';
import { message } from '@/storage/test-fixtures';
import type { LocalMessageRecord, PendingOutgoingMessage } from '@/storage/types';
import {
  continuesRows,
  insertTimelineRow,
  shareUnchangedRows,
  sortRows,
  toRowFromMessage,
  toRowFromPending,
} from './rows';

const record = (sequence: string, changes: Partial<LocalMessageRecord> = {}) =>
  message(Number(sequence), {
    messageId: `m${sequence}`,
    clientMessageId: `c${sequence}`,
    senderId: 'me',
    ...changes,
  });

const row = (sequence: string, text = sequence, changes: Partial<LocalMessageRecord> = {}) =>
  toRowFromMessage(record(sequence, changes), { renderText: text, decodeStatus: 'decoded' }, 'me');

const pending = (clientMessageId: string) =>
  toRowFromPending(
    {
      localPendingId: `local-${clientMessageId}`,
      clientMessageId,
      draftText: 'Привет',
      sendStatus: 'pending',
      attachments: [],
      attachmentTransferIds: [],
    } as unknown as PendingOutgoingMessage,
    'me',
  );

const keys = (rows: MessageRow[]) => rows.map(({ key }) => key);

test('the delivered row replaces the pending one', () => {
  const rows = [pending('c5'), row('5'), row('5')].reduce(insertTimelineRow, [row('4')]);
  expect(keys(rows)).toEqual(['m5', 'm4']);
});

test('a forwarded message names its author even before it is sent', () => {
  const unsent = { attachments: [], optionsJson: '{"forwardedFromSenderId":"anna"}' };
  const { forwardedFromSenderId } = toRowFromPending(unsent as unknown as PendingOutgoingMessage, 'me');
  expect(forwardedFromSenderId).toBe('anna');
});

test('a forwarded message that was edited no longer names the original author', () => {
  const forwardedFromSenderId = 'anna';
  expect(row('5', 'Согласна', { forwardedFromSenderId })).toMatchObject({ forwardedFromSenderId });
  const editedAt = '2026-01-01T12:00:00.000Z';
  expect(row('5', 'Не согласна', { forwardedFromSenderId, editedAt }).forwardedFromSenderId).toBeNull();
});

test('delivered rows are sorted by sequence, unsent ones come at the end of the chat', () => {
  const arrivals = [row('9'), pending('x'), row('10'), pending('y'), row('3')];
  const rows = arrivals.reduce(insertTimelineRow, [] as MessageRow[]);
  expect(keys(rows)).toEqual(['pending:local-y', 'pending:local-x', 'm10', 'm9', 'm3']);
});

test('a refused message is sorted by its time, a pending one comes at the end of the chat', () => {
  const at = (minute: number, message: MessageRow, changes: Partial<MessageRow> = {}): MessageRow => ({
    ...message,
    createdAt: new Date(Date.UTC(2026, 0, 1, 12, minute)).toISOString(),
    ...changes,
  });
  const refused = { sendStatus: 'failed' as const };
  const rows = [
    at(2, pending('waits')),
    at(1, pending('old'), refused),
    at(3, pending('new'), refused),
    at(4, row('9')),
    at(3, row('8')),
    at(2, row('7')),
  ];
  const ordered = ['pending:local-waits', 'm9', 'pending:local-new', 'm8', 'm7', 'pending:local-old'];
  expect(keys(sortRows(rows))).toEqual(ordered);
  const withOlder = [...sortRows(rows), at(0, row('6'))];
  expect(keys(sortRows(withOlder))).toEqual([...ordered, 'm6']);
  const retried = withOlder.map((message) =>
    message.key === 'pending:local-old' ? { ...message, sendStatus: 'pending' as const } : message,
  );
  expect(keys(sortRows(retried)).slice(0, 3)).toEqual(['pending:local-waits', 'pending:local-old', 'm9']);
});

test.each([
  ['8', '7', true],
  ['10', '9', true],
  ['100', '10', false],
])(
  'message %s, which follows %s, continues a list that ends with 9: %s',
  (sequence, prevSequence, isContinuation) => {
    expect(continuesRows([row('9')], record(sequence, { prevSequence }))).toBe(isContinuation);
  },
);

test('rows and the list keep their object identity while nothing changes', () => {
  const before = [row('3'), row('2'), row('1')];
  const restored = JSON.parse(JSON.stringify(before)) as MessageRow[];
  expect(shareUnchangedRows(before, restored)).toBe(before);

  const edited = [row('3'), row('2', 'другое'), row('1')];
  const shared = shareUnchangedRows(before, edited);
  expect(shared[0]).toBe(before[0]);
  expect(shared[1]).toBe(edited[1]);
  expect(shared[2]).toBe(before[2]);
});

test('a deleted message shows none of its former content', () => {
  const deleted = toRowFromMessage(
    record('1', { deletedAt: '2026-01-02T00:00:00.000Z', discussionCommentCount: 4 }),
    { renderText: 'Тайна', decodeStatus: 'decoded' },
    'me',
    [{ userId: 'you', emoji: '👍' }],
  );
  expect(deleted).toMatchObject({
    isDeleted: true,
    decodeStatus: 'tombstoned',
    renderText: null,
    reactions: [],
    discussionCommentCount: null,
  });
});
