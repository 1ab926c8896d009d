import {
  getTranscribed,
  getTranscription,
  requestTranscription,
  type TranscriptionResponse,
} from '@/api/attachments-api';
import { createAccountStore, perWorld } from '@/core/account-store';
import { aeadOpen } from '@/crypto/aead';
import { base64ToBytes, bytesToText } from '@/crypto/encoding';
import { isAttachmentId, type MessageAttachment } from '@/model/contents/attachments';
import { onServerEvent } from '@/session/server-events';
import { isOver } from '@/tools/is-over';

const POLL_MS = 3000;
const GIVE_UP_AFTER_MS = 360_000;
const ASK_STATUS_AFTER_MS = 200;
const STATUS_BATCH = 100;
const NONCE_BYTES = 24;

export interface TranscriptionEntry {
  status: 'pending' | 'done' | 'failed';
  /** Only with "done". */
  text?: string;
}

/** Everything by the attachment's id. */
interface TranscriptionState {
  byAttachmentId: Record<string, TranscriptionEntry>;
  /** The files' own keys, which also seal the transcripts. */
  keys: Record<string, string>;
  /** Shown under the voice message. */
  open: Record<string, boolean>;
  /** Somebody has asked for them before: they come at once. */
  serverDone: Record<string, true>;
  /** Resolves with the first answer of the server. */
  request(attachmentId: string, keyB64: string): Promise<void>;
  setOpen(attachmentId: string, isOpen: boolean): void;
  /** Asks again for what is pending. */
  refresh(attachmentId: string): Promise<void>;
  /** Finds out, together with others, whether the server has the transcript already. Once in a run of the app. */
  peek(attachmentId: string): void;
}

const FAILED: TranscriptionEntry = { status: 'failed' };

/** Null while the server listens. */
function entryOf(
  { status, textCiphertext }: TranscriptionResponse,
  keyB64: string,
): TranscriptionEntry | null {
  if (status === 'pending') return null;
  if (status !== 'done' || !textCiphertext) return FAILED;
  const sealed = base64ToBytes(textCiphertext);
  try {
    const text = aeadOpen(
      base64ToBytes(keyB64),
      sealed.subarray(0, NONCE_BYTES),
      sealed.subarray(NONCE_BYTES),
    );
    return { status: 'done', text: bytesToText(text) };
  } catch {
    return FAILED; // the bubble says so, and a press asks again
  }
}

/** Whom the server has yet to be asked about. */
const peeks = perWorld(
  () => ({
    seen: new Set<string>(),
    queue: [] as string[],
    timer: undefined as ReturnType<typeof setTimeout> | undefined,
  }),
  ({ timer }) => clearTimeout(timer),
);

/** Voice messages as text, as far as somebody has asked for it. */
export const useTranscriptionStore = createAccountStore<TranscriptionState>((set, get) => {
  /** Polls and the server's own notice overtake each other: only the first answer to a request counts. */
  const settle = (attachmentId: string, pending: TranscriptionEntry, entry: TranscriptionEntry | null) =>
    set((state) =>
      entry && state.byAttachmentId[attachmentId] === pending
        ? { byAttachmentId: { ...state.byAttachmentId, [attachmentId]: entry } }
        : state,
    );

  /** The server tells when it has done, but perhaps while the line is broken. */
  async function poll(attachmentId: string, pending: TranscriptionEntry) {
    const begunAt = Date.now();
    while (get().byAttachmentId[attachmentId] === pending) {
      await new Promise((resolve) => setTimeout(resolve, POLL_MS));
      if (isOver(begunAt, GIVE_UP_AFTER_MS)) settle(attachmentId, pending, FAILED);
      else await get().refresh(attachmentId);
    }
  }

  async function askStatus() {
    const memory = peeks();
    const batch = memory.queue.splice(0, STATUS_BATCH);
    memory.timer = memory.queue.length > 0 ? setTimeout(askStatus, ASK_STATUS_AFTER_MS) : undefined;
    const done = await getTranscribed(batch).catch(() => []); // the button then asks as for any other message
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
      const known = get().byAttachmentId[attachmentId];
      if (known && known.status !== 'failed') return;
      const pending: TranscriptionEntry = { status: 'pending' };
      set(({ byAttachmentId, keys }) => ({
        byAttachmentId: { ...byAttachmentId, [attachmentId]: pending },
        keys: { ...keys, [attachmentId]: keyB64 },
      }));
      try {
        const answer = await requestTranscription(attachmentId, keyB64);
        settle(attachmentId, pending, entryOf(answer, keyB64));
      } catch {
        settle(attachmentId, pending, FAILED);
      }
      void poll(attachmentId, pending);
    },

    setOpen: (attachmentId, isOpen) => set(({ open }) => ({ open: { ...open, [attachmentId]: isOpen } })),

    async refresh(attachmentId) {
      const { byAttachmentId, keys } = get();
      const pending = byAttachmentId[attachmentId];
      if (pending?.status !== 'pending') return;
      const answer = await getTranscription(attachmentId).catch(() => null); // the next poll asks again
      if (answer) settle(attachmentId, pending, entryOf(answer, keys[attachmentId]!));
    },

    peek(attachmentId) {
      const memory = peeks();
      if (memory.seen.has(attachmentId) || !isAttachmentId(attachmentId)) return;
      memory.seen.add(attachmentId);
      memory.queue.push(attachmentId);
      memory.timer ??= setTimeout(askStatus, ASK_STATUS_AFTER_MS);
    },
  };
});

onServerEvent('attachment.transcribed', ({ attachmentId }) =>
  useTranscriptionStore.getState().refresh(attachmentId),
);

/** What the user has opened under these voice messages: their text, where the message has none of its own. */
export function openTranscriptText(attachments: readonly MessageAttachment[] = []): string {
  const { byAttachmentId, open } = useTranscriptionStore.getState();
  return attachments
    .flatMap(({ attachmentId }) => (open[attachmentId] && byAttachmentId[attachmentId]?.text) || [])
    .join('\n\n');
}
