import {
  getTranscribedIds,
  getTranscription,
  requestTranscription,
  type TranscriptionResponse,
} from '@/api/attachments-api';
import { createAccountStore, perAccountAndMode } from '@/core/account-store';
import { aeadOpen } from '@/crypto/aead';
import { base64ToBytes, bytesToText } from '@/crypto/encoding';
import { isAttachmentId, type MessageAttachment } from '@/model/contents/attachments';
import { onServerEvent } from '@/session/server-events';
import { isOver } from '@/tools/is-over';

const POLL_MS = 3000;
const POLL_TIMEOUT_MS = 360_000;
const STATUS_DELAY_MS = 200;
const STATUS_BATCH_SIZE = 100;
const NONCE_BYTES = 24;

export interface TranscriptionEntry {
  status: 'pending' | 'done' | 'failed';
  /** Only with "done". */
  text?: string;
}

/** Everything is stored by attachment ID. */
interface TranscriptionState {
  byAttachmentId: Record<string, TranscriptionEntry>;
  /** The files' keys, which also encrypt the transcripts. */
  keys: Record<string, string>;
  /** Displayed under the voice message. */
  open: Record<string, boolean>;
  /** Already transcribed on the server, so the text is available immediately. */
  serverDone: Record<string, true>;
  /** Resolves after the server's first response. */
  request(attachmentId: string, keyB64: string): Promise<void>;
  setOpen(attachmentId: string, isOpen: boolean): void;
  /** Checks a pending transcription again. */
  refresh(attachmentId: string): Promise<void>;
  /**
   * Finds out whether the server already has the transcript. Batched with others, and only once per run of
   * the app.
   */
  peek(attachmentId: string): void;
}

const FAILED: TranscriptionEntry = { status: 'failed' };

/** Null while the server is transcribing. */
function toEntry(
  { status, textCiphertext }: TranscriptionResponse,
  keyB64: string,
): TranscriptionEntry | null {
  if (status === 'pending') return null;
  if (status !== 'done' || !textCiphertext) return FAILED;
  const encrypted = base64ToBytes(textCiphertext);
  try {
    const text = aeadOpen(
      base64ToBytes(keyB64),
      encrypted.subarray(0, NONCE_BYTES),
      encrypted.subarray(NONCE_BYTES),
    );
    return { status: 'done', text: bytesToText(text) };
  } catch {
    return FAILED; // the bubble says so, and a tap tries again
  }
}

/** Attachments that the server has yet to be queried about. */
const getStatusQueue = perAccountAndMode(
  () => ({
    /** Including those already queried. */
    requestedIds: new Set<string>(),
    queue: [] as string[],
    timer: undefined as ReturnType<typeof setTimeout> | undefined,
  }),
  ({ timer }) => clearTimeout(timer),
);

/** Transcripts of voice messages, as far as they were requested. */
export const useTranscriptionStore = createAccountStore<TranscriptionState>((set, get) => {
  /**
   * Polls and the server's own notice can overtake each other: only the first result of a request counts.
   * `pending` is the entry that this request has created.
   */
  const setResult = (attachmentId: string, pending: TranscriptionEntry, entry: TranscriptionEntry | null) =>
    set((state) =>
      entry && state.byAttachmentId[attachmentId] === pending
        ? { byAttachmentId: { ...state.byAttachmentId, [attachmentId]: entry } }
        : state,
    );

  /** The server reports when it is done, but the connection may be down at that moment. */
  async function poll(attachmentId: string, pending: TranscriptionEntry) {
    const startedAt = Date.now();
    while (get().byAttachmentId[attachmentId] === pending) {
      await new Promise((resolve) => setTimeout(resolve, POLL_MS));
      if (isOver(startedAt, POLL_TIMEOUT_MS)) setResult(attachmentId, pending, FAILED);
      else await get().refresh(attachmentId);
    }
  }

  async function fetchStatuses() {
    const state = getStatusQueue();
    const batch = state.queue.splice(0, STATUS_BATCH_SIZE);
    state.timer = state.queue.length > 0 ? setTimeout(fetchStatuses, STATUS_DELAY_MS) : undefined;
    // After a failure, the button works as for any message that has not been transcribed.
    const done = await getTranscribedIds(batch).catch(() => []);
    if (done.length === 0) return;
    set(({ serverDone }) => ({
      serverDone: { ...serverDone, ...Object.fromEntries(done.map((attachmentId) => [attachmentId, true])) },
    }));
  }

  return {
    byAttachmentId: {},
    keys: {},
    open: {},
    serverDone: {},

    async request(attachmentId, keyB64) {
      const current = get().byAttachmentId[attachmentId];
      if (current && current.status !== 'failed') return;
      const pending: TranscriptionEntry = { status: 'pending' };
      set(({ byAttachmentId, keys }) => ({
        byAttachmentId: { ...byAttachmentId, [attachmentId]: pending },
        keys: { ...keys, [attachmentId]: keyB64 },
      }));
      try {
        const response = await requestTranscription(attachmentId, keyB64);
        setResult(attachmentId, pending, toEntry(response, keyB64));
      } catch {
        setResult(attachmentId, pending, FAILED);
      }
      void poll(attachmentId, pending);
    },

    setOpen: (attachmentId, isOpen) => set(({ open }) => ({ open: { ...open, [attachmentId]: isOpen } })),

    async refresh(attachmentId) {
      const { byAttachmentId, keys } = get();
      const pending = byAttachmentId[attachmentId];
      if (pending?.status !== 'pending') return;
      const response = await getTranscription(attachmentId).catch(() => null); // the next poll tries again
      if (response) setResult(attachmentId, pending, toEntry(response, keys[attachmentId]!));
    },

    peek(attachmentId) {
      const state = getStatusQueue();
      if (state.requestedIds.has(attachmentId) || !isAttachmentId(attachmentId)) return;
      state.requestedIds.add(attachmentId);
      state.queue.push(attachmentId);
      state.timer ??= setTimeout(fetchStatuses, STATUS_DELAY_MS);
    },
  };
});

onServerEvent('attachment.transcribed', ({ attachmentId }) =>
  useTranscriptionStore.getState().refresh(attachmentId),
);

/**
 * Returns the transcripts that the user has opened under these voice messages, for messages without a text of
 * their own.
 */
export function openTranscriptText(attachments: readonly MessageAttachment[] = []): string {
  const { byAttachmentId, open } = useTranscriptionStore.getState();
  return attachments
    .flatMap(({ attachmentId }) => (open[attachmentId] && byAttachmentId[attachmentId]?.text) || [])
    .join('\n\n');
}
