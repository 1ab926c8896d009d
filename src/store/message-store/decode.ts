import { createSignInGuard, ownUserId } from '@/core/current-account';
import { decodeIncomingEnvelope } from '@/crypto/message-envelopes';
import { getSystemNoticeText } from '@/model/notices';
import type { MessageEnvelope } from '@/model/types/messages';
import type { ConversationContext } from '@/model/types/timeline';
import { createPeriodicYield } from '@/platform/periodic-yield';
import { ensureActiveKeyState } from '@/storage/group-key-state';
import {
  type DecryptedView,
  getMessageViews,
  notifyLocalMessagesChanged,
  type Rewrite,
  readStoredMessages,
  writeViews,
  writeViewsSilently,
} from '@/storage/messages';
import type { LocalMessageRecord, MessageLocation, MessageView } from '@/storage/types';
import { createKeyedQueue } from '@/tools/keyed-queue';
import { parseJson } from '@/tools/parse-json';
import { bySequenceAscending } from './timeline/chain';
import { parseSystemNoticePayload } from './timeline/rows';
import type { DecodeResult, DecodeStatus } from './types';

/** Messages decoded in one turn of the chat's decode lock and written together. */
const DECODE_CHUNK_SIZE = 20;

export const toCryptoConversationType = (type: string | null | undefined): 'direct' | 'group' =>
  type === 'direct' ? 'direct' : 'group';

/** Stores which key version the chat has now, and returns it. */
export const updateKeyState = ({
  conversationId,
  conversationType,
  groupStateVersion,
}: ConversationContext) =>
  ensureActiveKeyState(conversationId, toCryptoConversationType(conversationType), groupStateVersion);

/**
 * Decodes the messages of one chat one after another, in the order requested: old formats can only be
 * decrypted that way.
 */
const withRatchetLock = createKeyedQueue();

interface DecodeInput {
  messageId: string;
  conversationId: string;
  senderId: string | null;
  senderDeviceId: string | null;
  cryptoFormat: string;
  ciphertext: string | null;
  editedAt?: string | null;
  /** An object or its JSON string. */
  messageHeader: unknown;
}

/** Decrypts a message again, whatever text is stored for it. */
export async function decryptEnvelope(
  input: DecodeInput,
  conversationType: string | null,
): Promise<DecodeResult> {
  const { messageHeader } = input;
  const result = await decodeIncomingEnvelope({
    conversationId: input.conversationId,
    conversationType: toCryptoConversationType(conversationType),
    senderId: input.senderId,
    senderDeviceId: input.senderDeviceId,
    cryptoFormat: input.cryptoFormat,
    ciphertext: input.ciphertext,
    messageHeader: typeof messageHeader === 'string' ? parseJson(messageHeader) : messageHeader,
  });
  return {
    renderText: result.status === 'decoded' ? (result.text ?? null) : null,
    decodeStatus: result.status,
  };
}

const hasDecodeResult = (view: MessageView | undefined): view is MessageView =>
  view !== undefined && view.decodeStatus !== 'pending' && view.decodeStatus !== 'tombstoned';

/** Returns false if the key was missing: it may have arrived since. */
const hasFinalResult = (view: MessageView | undefined): view is MessageView =>
  hasDecodeResult(view) && view.decodeStatus !== 'missing_session';

const toDecodeResult = (view: MessageView): DecodeResult => ({
  renderText: view.renderText,
  decodeStatus: view.decodeStatus as DecodeStatus,
});

/** Returns the stored text of a message that was decrypted before. */
async function readDecodeResult(messageId: string): Promise<DecodeResult | undefined> {
  const view = (await getMessageViews([messageId])).get(messageId);
  return view && toDecodeResult(view);
}

export const viewOf = (
  message: MessageLocation,
  result: DecodeResult,
  decodedAt = new Date().toISOString(),
): MessageView => ({
  messageId: message.messageId,
  conversationId: message.conversationId,
  ...result,
  decodedAt,
});

/** Returns the changes that turn a message into a deleted one. */
export const deletionRewrite = (message: MessageLocation, deletedAt: string): Rewrite => ({
  changes: { ciphertext: null, deletedAt },
  view: viewOf(message, { renderText: null, decodeStatus: 'tombstoned' }, deletedAt),
});

interface DecodeContext {
  conversationType: string | null;
  results: Map<string, DecodeResult>;
  /** Messages that could not be read before and may be readable by now. */
  retried: ReadonlySet<string>;
  /**
   * Messages whose text has changed. Only these are reported: listeners read again on every notification, and
   * would never stop.
   */
  changed: string[];
  checkSignIn(): void;
  pause(): Promise<void>;
}

async function decodeChunk(inputs: DecodeInput[], decoding: DecodeContext): Promise<void> {
  const { conversationType, results, retried, changed, checkSignIn, pause } = decoding;
  checkSignIn(); // this may have waited for the keys of earlier messages
  const stored = await getMessageViews(inputs.map((input) => input.messageId));
  /** Messages that were edited or deleted while they were being decrypted. */
  const outdated: string[] = [];
  let unsavedViews: DecryptedView[] = [];
  const write = async () => {
    checkSignIn(); // the pause may have been long
    outdated.push(...(await writeViewsSilently(unsavedViews)));
    unsavedViews = [];
  };
  for (const input of inputs) {
    const storedView = stored.get(input.messageId);
    const shouldRetry = storedView?.decodeStatus === 'failed' && retried.has(input.messageId);
    if (hasFinalResult(storedView) && !shouldRetry) {
      results.set(input.messageId, toDecodeResult(storedView));
      continue;
    }
    const result = await decryptEnvelope(input, conversationType);
    checkSignIn(); // fetching a key takes a while
    results.set(input.messageId, result);
    if (result.decodeStatus !== storedView?.decodeStatus || result.renderText !== storedView.renderText) {
      changed.push(input.messageId);
      unsavedViews.push({ view: viewOf(input, result), editedAt: input.editedAt ?? null });
    }
    // A ratchet decrypts a message only once, so its text must not wait for the others.
    if (input.cryptoFormat === 'DIRECT_RATCHET_V1') await write();
    await pause();
  }
  await write();
  if (outdated.length === 0) return;
  const current = [...(await readStoredMessages(outdated)).values()];
  // Only final for deleted messages: edited ones are decrypted again below.
  for (const { messageId } of current)
    results.set(messageId, { renderText: null, decodeStatus: 'tombstoned' });
  const undeleted = current.filter(({ deletedAt }) => !deletedAt);
  await decodeChunk(undeleted, decoding);
}

async function decodeAll(
  inputs: DecodeInput[],
  conversationType: string | null,
  results: Map<string, DecodeResult>,
  retried: ReadonlySet<string> = new Set(),
): Promise<void> {
  if (inputs.length === 0) return;
  const changed: string[] = [];
  const checkSignIn = createSignInGuard();
  const decoding = { conversationType, results, retried, changed, checkSignIn, pause: createPeriodicYield() };
  try {
    for (let start = 0; start < inputs.length; start += DECODE_CHUNK_SIZE) {
      const chunk = inputs.slice(start, start + DECODE_CHUNK_SIZE);
      await withRatchetLock(chunk[0]!.conversationId, () => decodeChunk(chunk, decoding));
    }
  } finally {
    if (changed.length > 0) notifyLocalMessagesChanged({ messageIds: changed });
  }
}

/** Decrypts a message once; later calls return the stored text. */
export async function decodeAndCacheMessage(
  input: DecodeInput,
  conversationType: string | null,
): Promise<DecodeResult> {
  const results = new Map<string, DecodeResult>();
  await decodeAll([input], conversationType, results);
  return results.get(input.messageId)!;
}

/**
 * Decrypts a message for the feed, which also shows messages of chats that are not stored here: nothing else
 * decrypts those again when they are edited.
 */
export async function decodeFeedEnvelope(
  envelope: MessageEnvelope,
  conversationType: string,
): Promise<DecodeResult> {
  const input = { ...envelope, messageId: envelope.id };
  if (envelope.editedAt && !isChained(envelope)) {
    const stored = (await readStoredMessages([envelope.id])).get(envelope.id);
    const isNewerEdit = !stored?.editedAt || stored.editedAt < envelope.editedAt;
    if (isNewerEdit) return decryptEnvelope(input, conversationType);
  }
  return decodeAndCacheMessage(input, conversationType);
}

/** Returns whether a message that could not be read may be readable by now. */
function shouldRetryDecoding(record: LocalMessageRecord, view: MessageView, userId: string | null): boolean {
  if (record.cryptoFormat === 'KEY_V2') return view.decodeStatus === 'missing_session';
  return (
    record.cryptoFormat === 'DIRECT_RATCHET_V1' &&
    record.senderId !== userId &&
    (view.decodeStatus === 'failed' || view.decodeStatus === 'missing_session')
  );
}

/** Returns the text of a message that needs no decryption. */
function getResultWithoutDecrypting(
  record: LocalMessageRecord,
  view: MessageView | undefined,
  userId: string | null,
): DecodeResult | undefined {
  if (record.deletedAt) return { renderText: null, decodeStatus: 'tombstoned' };
  if (hasDecodeResult(view)) return toDecodeResult(view);
  if (record.contentKind === 'SYSTEM_NOTICE') {
    const renderText = getSystemNoticeText(parseSystemNoticePayload(record) ?? { type: '' });
    return { renderText, decodeStatus: 'decoded' };
  }
  // A device cannot decrypt what it sent in this format.
  if (record.cryptoFormat === 'DIRECT_RATCHET_V1' && record.senderId === userId) {
    return { renderText: null, decodeStatus: 'failed' };
  }
  return undefined;
}

/**
 * Returns whether a message can only be decrypted in the order of its chain. After a gap it must wait for the
 * missing ones.
 */
export const isChained = ({ cryptoFormat }: Pick<LocalMessageRecord, 'cryptoFormat'>): boolean =>
  cryptoFormat === 'DIRECT_RATCHET_V1' || cryptoFormat === 'GROUP_SENDERKEY_V1';

/** How long new messages wait for a key that must be fetched. */
const DECRYPT_TIMEOUT_MS = 100;

/** Returns the texts of new messages in one chat, as far as their keys are available in time. */
export async function decryptNewMessages(
  records: LocalMessageRecord[],
  views: Map<string, MessageView>,
  conversationType: string | null,
  userId: string | null,
  timeoutMs = DECRYPT_TIMEOUT_MS,
): Promise<Map<string, DecodeResult>> {
  const results = new Map<string, DecodeResult>();
  const decryptAll = async () => {
    const pause = createPeriodicYield();
    for (const record of records) {
      const view = views.get(record.messageId);
      const shouldRetry = view && shouldRetryDecoding(record, view, userId);
      const knownResult = getResultWithoutDecrypting(record, shouldRetry ? undefined : view, userId);
      if (!knownResult && isChained(record)) continue;
      results.set(record.messageId, knownResult ?? (await decryptEnvelope(record, conversationType)));
      await pause();
    }
  };
  let timer: ReturnType<typeof setTimeout> | undefined;
  const timeout = new Promise<void>((resolve) => {
    timer = setTimeout(resolve, timeoutMs);
  });
  await Promise.race([decryptAll(), timeout]).finally(() => clearTimeout(timer));
  return new Map(results); // a copy: decryption continues after the timeout
}

/** Returns the texts of the given messages in one chat. Decrypts those that have none yet, oldest first. */
export async function ensureDecodedViews(
  records: LocalMessageRecord[],
  conversationType: string | null,
  userId: string | null,
): Promise<Map<string, DecodeResult>> {
  const results = new Map<string, DecodeResult>();
  if (records.length === 0) return results;
  const ordered = records.slice().sort(bySequenceAscending);
  const views = await getMessageViews(ordered.map((record) => record.messageId));
  const retried = new Set<string>();
  for (const record of ordered) {
    const view = views.get(record.messageId);
    if (!view || record.deletedAt || !shouldRetryDecoding(record, view, userId)) continue;
    retried.add(record.messageId);
    views.delete(record.messageId);
  }

  const undecrypted: DecodeInput[] = [];
  const newViews: MessageView[] = [];
  for (const record of ordered) {
    const view = views.get(record.messageId);
    const result = getResultWithoutDecrypting(record, view, userId);
    if (!result) undecrypted.push(record);
    else {
      results.set(record.messageId, result);
      if (!record.deletedAt && !hasDecodeResult(view)) newViews.push(viewOf(record, result));
    }
  }
  await writeViews(newViews);
  await decodeAll(undecrypted, conversationType, results, retried);
  return results;
}

/** Returns the text of a stored message. A chat that was just opened may not have decrypted it yet. */
export async function getStoredResult(
  record: LocalMessageRecord,
  conversationType: string | null,
): Promise<DecodeResult | undefined> {
  const { messageId } = record;
  if (isChained(record)) return readDecodeResult(messageId);
  return (await ensureDecodedViews([record], conversationType, ownUserId())).get(messageId);
}
