import { beforeEach, expect, test, vi } from 'vitest';
import * as api from '@/api/scheduled-api';
import { setDecoyMode } from '@/core/current-account';
import { decodeIncomingEnvelope, prepareOutgoingEnvelope } from '@/crypto/message-envelopes';
import { contextOfDetail } from '@/messaging/chat-context';
import { appendQuoteRange, splitQuoteRange } from '@/model/quote-range';
import type { ScheduledMessageRecord } from '@/model/types/scheduled';
import { ApiError } from '@/session/api-client';
import { emitChannelEvent, emitServerEvent } from '@/session/server-events';
import { signInNewUser } from '@/storage/test-fixtures';
import { scheduledDraftKeyFor, useDraftStore } from './draft-store';
import { useScheduledMessageStore } from './scheduled-store';

vi.mock('@/api/scheduled-api', async (importOriginal) => ({
  ...(await importOriginal<typeof api>()),
  createScheduledMessage: vi.fn(),
  listScheduledMessages: vi.fn(),
  updateScheduledMessage: vi.fn(),
  cancelScheduledMessage: vi.fn(),
  sendScheduledMessageNow: vi.fn(),
  getScheduledSummary: vi.fn(),
}));
vi.mock('@/crypto/device-registration', () => ({
  ensureDeviceRegistered: async () => ({ deviceId: 'phone' }),
}));
vi.mock('@/crypto/message-envelopes', () => ({
  prepareOutgoingEnvelope: vi.fn(async ({ plaintext }) => ({
    ciphertext: plaintext,
    cryptoFormat: 'STUB_V1',
  })),
  decodeIncomingEnvelope: vi.fn(),
}));

const chat = contextOfDetail({ id: 'chat', type: 'direct' });
const store = useScheduledMessageStore.getState;
const count = () => store().countByConversation.chat ?? 0;
const texts = () => store().byConversation.chat?.map((row) => row.renderText);
const waitForUpdates = () => new Promise((resolve) => setTimeout(resolve, 20));
/** Lets pending work finish, then waits for the value. */
async function expectEventually(getValue: () => unknown, expected: unknown) {
  await waitForUpdates();
  await vi.waitFor(() => expect(getValue()).toEqual(expected));
}

const record = (id: string, changes: Partial<ScheduledMessageRecord> = {}): ScheduledMessageRecord => ({
  id,
  conversationId: 'chat',
  senderId: 'me',
  senderDeviceId: 'phone',
  cryptoFormat: 'STUB_V1',
  ciphertext: id,
  messageHeader: null,
  trigger: 'AT_TIME',
  scheduledAt: '2030-01-01T09:00:00.000Z',
  replyToMessageId: null,
  failureReason: null,
  createdAt: '2029-01-01T09:00:00.000Z',
  repeatEvery: null,
  repeatUnit: null,
  repeatCount: null,
  repeatUntil: null,
  sentCount: 0,
  enableDiscussion: false,
  ...changes,
});

/** The server's scheduled messages, on which summary and list are based. */
let serverRecords: ScheduledMessageRecord[];

beforeEach(async () => {
  signInNewUser();
  serverRecords = [];
  vi.mocked(decodeIncomingEnvelope).mockImplementation(async ({ ciphertext }) => ({
    status: 'decoded',
    text: ciphertext!,
  }));
  vi.mocked(api.listScheduledMessages).mockImplementation(async () => [...serverRecords]);
  vi.mocked(api.getScheduledSummary).mockImplementation(async () =>
    serverRecords.length > 0 ? { chat: serverRecords.length } : ({} as Record<string, number>),
  );
  vi.mocked(api.createScheduledMessage).mockImplementation(async (_, { ciphertext }) => record(ciphertext));
});

const schedule = () => store().schedule(chat, { text: ' a ', trigger: 'AT_TIME', scheduledAt: new Date() });
const reportCreated = () => emitServerEvent('scheduled_message.created', { scheduled: record('a') });
const reportSent = (id = 'a') =>
  emitServerEvent('scheduled_message.sent', {
    conversationId: 'chat',
    scheduledMessageId: id,
    messageId: 'posted',
  });

test.each([
  ['response, event, summary', [schedule, reportCreated, () => store().loadSummary()]],
  ['summary, event, response', [() => store().loadSummary(), reportCreated, schedule]],
  ['event, summary, response', [reportCreated, () => store().loadSummary(), schedule]],
])('a new message counts once: %s', async (_, reports) => {
  for (const isLoaded of [false, true]) {
    signInNewUser();
    serverRecords = [];
    if (isLoaded) await store().loadForConversation('chat');
    serverRecords = [record('a')];
    for (const report of reports) await report();
    await expectEventually(() => [isLoaded, count(), texts()], [isLoaded, 1, isLoaded ? ['a'] : undefined]);
  }
});

test('a text is encrypted again when the encryption of its chat has changed in the meantime', async () => {
  const encryptionChanged = new ApiError(409, { message: 'E2E_REQUIRED' });
  vi.mocked(api.createScheduledMessage).mockRejectedValueOnce(encryptionChanged);
  vi.mocked(api.updateScheduledMessage)
    .mockRejectedValueOnce(encryptionChanged)
    .mockResolvedValueOnce(record('b'));
  vi.mocked(prepareOutgoingEnvelope).mockClear();
  expect(await schedule()).toEqual({ ok: true });
  expect(await store().editText(chat, 'a', 'b')).toEqual({ ok: true });
  expect(vi.mocked(prepareOutgoingEnvelope).mock.calls.map(([{ plaintext }]) => plaintext)).toEqual([
    'a',
    'a',
    'b',
    'b',
  ]);
});

test('editing a text keeps the quoted fragment, even before the list has loaded', async () => {
  const range = { start: 2, length: 3 };
  serverRecords = [record('a', { ciphertext: appendQuoteRange('a', range) })];
  vi.mocked(api.updateScheduledMessage).mockResolvedValueOnce(record('a'));
  await store().editText(chat, 'a', 'b');
  const [{ plaintext }] = vi.mocked(prepareOutgoingEnvelope).mock.lastCall!;
  expect(splitQuoteRange(plaintext)).toEqual({ text: 'b', range });
});

test('an edited text is not sent until it is known what else the message contains', async () => {
  vi.mocked(api.listScheduledMessages).mockRejectedValueOnce(new TypeError());
  vi.mocked(api.updateScheduledMessage).mockClear();
  expect(await store().editText(chat, 'a', 'b')).toEqual({
    ok: false,
    error: expect.stringMatching(/^Нет соединения/),
  });
  expect(api.updateScheduledMessage).not.toHaveBeenCalled();
});

test('the edited text of a message that was sent in the meantime becomes a draft of its own', async () => {
  const { setScheduledEdit, setDraft } = useDraftStore.getState();
  const reopenWithDraft = async (text: string) => {
    setScheduledEdit('chat', { id: 'a', text, before: 'a' });
    await store().loadForConversation('chat');
    const { editsForLater, draftsByConversation } = useDraftStore.getState();
    return [editsForLater.chat?.text, draftsByConversation[scheduledDraftKeyFor('chat')]];
  };
  setDraft(scheduledDraftKeyFor('chat'), 'b');
  serverRecords = [record('a')];
  expect(await reopenWithDraft('c')).toEqual(['c', 'b']);
  serverRecords = [];
  expect(await reopenWithDraft('a')).toEqual([undefined, 'b']);
  expect(await reopenWithDraft('c')).toEqual([undefined, 'b\nc']);
});

test('an edit that comes too late becomes a draft in the topic where it was written', async () => {
  serverRecords = [record('a')];
  await store().loadForConversation('chat');
  useDraftStore.getState().setScheduledEdit('chat', { id: 'a', text: 'b', before: 'a', threadId: 'roof' });
  serverRecords = [];
  reportSent();
  vi.mocked(api.updateScheduledMessage).mockRejectedValueOnce(new ApiError(404));
  expect(await store().editText(chat, 'a', 'b')).toEqual({
    ok: false,
    error: 'Сообщение уже отправлено или удалено',
  });
  const { editsForLater, draftsByConversation } = useDraftStore.getState();
  expect([editsForLater.chat, draftsByConversation[scheduledDraftKeyFor('chat', 'roof')]]).toEqual([
    undefined,
    'b',
  ]);
});

test('a message sent before the response to its scheduling does not stay in the list', async () => {
  await store().loadForConversation('chat');
  vi.mocked(api.createScheduledMessage).mockImplementation(async () => {
    reportCreated();
    reportSent();
    return record('a');
  });
  expect(await schedule()).toEqual({ ok: true });
  await expectEventually(() => [count(), texts()], [0, []]);
});

test('a newer text wins over an older one that is decrypted later', async () => {
  serverRecords = [record('a')];
  await store().loadForConversation('chat');
  const { promise: decryption, resolve: finishDecryption } = Promise.withResolvers<void>();
  vi.mocked(decodeIncomingEnvelope).mockImplementation(async ({ ciphertext }) => {
    if (ciphertext === 'slow') await decryption;
    return { status: 'decoded', text: ciphertext! };
  });
  for (const ciphertext of ['slow', 'newer']) {
    emitServerEvent('scheduled_message.updated', { scheduled: record('a', { ciphertext }) });
  }
  await vi.waitFor(() => expect(texts()).toEqual(['newer']));
  finishDecryption();
  await waitForUpdates();
  expect(texts()).toEqual(['newer']);
});

test('a repeating message leaves the list and comes back, even if it was sent manually and the response is late', async () => {
  serverRecords = [
    record('a'),
    record('b', { scheduledAt: null }),
    record('c', { scheduledAt: '2029-12-31T09:00:00.000Z' }),
  ];
  await store().loadForConversation('chat');
  expect(texts()).toEqual(['c', 'a', 'b']);
  vi.mocked(api.sendScheduledMessageNow).mockImplementation(async () => {
    reportSent();
    emitServerEvent('scheduled_message.updated', { scheduled: record('a', { sentCount: 1 }) });
    return { id: 'posted' } as Awaited<ReturnType<typeof api.sendScheduledMessageNow>>;
  });
  await store().sendNow('chat', 'a');
  await expectEventually(() => [count(), texts()], [3, ['c', 'a', 'b']]);
});

test('a list requested before a change is requested again', async () => {
  vi.mocked(api.listScheduledMessages).mockImplementationOnce(async () => {
    serverRecords = [record('a')];
    reportCreated();
    return [];
  });
  await store().loadForConversation('chat');
  expect([count(), texts()]).toEqual([1, ['a']]);
});

test('a list requested before the connection dropped changes nothing when it finally arrives', async () => {
  const olderResponse = Promise.withResolvers<ScheduledMessageRecord[]>();
  vi.mocked(api.listScheduledMessages).mockReturnValueOnce(olderResponse.promise);
  const first = store().loadForConversation('chat');
  serverRecords = [record('b')];
  await store().loadForConversation('chat');
  olderResponse.resolve([record('a'), record('b')]);
  await first;
  expect([count(), texts()]).toEqual([1, ['b']]);
});

test('after reconnecting, lists and counts match the server', async () => {
  serverRecords = [record('a'), record('b')];
  await store().loadForConversation('chat');
  serverRecords = [record('b')];
  emitChannelEvent('connected', undefined);
  await expectEventually(() => [count(), texts()], [1, ['b']]);
});

test('behind the decoy PIN nothing reveals scheduled messages', async () => {
  serverRecords = [record('a')];
  setDecoyMode(true);
  reportCreated();
  await waitForUpdates();
  expect(store().countByConversation).toEqual({});
  setDecoyMode(false);
});

test.each([
  [new ApiError(404, { message: 'scheduled_already_firing' }), 'Сообщение уже отправляется'],
  [new ApiError(404, { message: ['toString'] }), 'Сообщение уже отправлено или удалено'],
  [new ApiError(400, { message: 'toString' }), 'Не удалось выполнить действие'],
  [new ApiError(403, { message: 'TOPIC_CLOSED' }), 'Тема закрыта'],
  [new TypeError('no network'), 'Нет соединения, попробуйте позже'],
])('%s is reported as «%s»', async (error, text) => {
  vi.mocked(api.cancelScheduledMessage).mockRejectedValue(error);
  expect(await store().cancel('chat', 'a')).toEqual({ ok: false, error: text });
});
