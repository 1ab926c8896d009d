/** Transcripts of voice messages. This server has no speech recognition: it returns a text that says so. */
import { randomBytes } from 'node:crypto';
import { xchacha20poly1305 } from '@noble/ciphers/chacha.js';
import type { Core } from '../core/core.ts';
import { fail } from '../core/errors.ts';
import { text, texts } from '../core/input.ts';
import { perServer } from '../core/memory.ts';
import { defineRoutes } from '../core/routes.ts';
import { findReadableAttachment, requireReadableAttachment } from './attachments.ts';
import type { Attachment } from './attachments-store.ts';

const TRANSCRIPT = 'Локальный сервер не умеет слушать, поэтому расшифровка у него всегда одна и та же.';
const TRANSCRIPTION_MS = 1000;

/** Users waiting for the transcript of a file. */
const waitingUserIds = perServer(() => new Map<string, Set<string>>());

export const transcriptRoutes = defineRoutes((api) => {
  api.post('/attachments/:id/transcription', ({ core, account, params, body }) => {
    const attachment = requireReadableAttachment(core, params.id, account.id);
    const key = Buffer.from(text(body, 'keyB64', { max: 44 }), 'base64');
    if (key.length !== 32) throw fail(400, 'bad or missing field: keyB64');
    if (!attachment.transcript && core.switches.transcription !== 'unfinished') {
      transcribe(core, attachment, account.id, encryptTranscript(key));
    }
    return describeTranscript(core, attachment);
  });

  api.get('/attachments/:id/transcription', ({ core, account, params }) =>
    describeTranscript(core, requireReadableAttachment(core, params.id, account.id)),
  );

  api.post('/attachments/transcriptions/status', ({ core, account, body }) => ({
    done: texts(body, 'attachmentIds', 100).filter(
      (id) => findReadableAttachment(core, id, account.id)?.transcript,
    ),
  }));
});

/**
 * A missing transcript counts as failed once no one is waiting for it, for example after a restart. Clients
 * may then request it again.
 */
function describeTranscript(core: Core, { id: attachmentId, transcript }: Attachment) {
  if (transcript) return { attachmentId, status: 'done', textCiphertext: transcript };
  const isPending = waitingUserIds(core).has(attachmentId) || core.switches.transcription === 'unfinished';
  return { attachmentId, status: isPending ? 'pending' : 'failed' };
}

function encryptTranscript(key: Uint8Array) {
  const nonce = randomBytes(24);
  const encrypted = xchacha20poly1305(key, nonce).encrypt(Buffer.from(TRANSCRIPT));
  return Buffer.concat([nonce, encrypted]).toString('base64');
}

function transcribe(core: Core, { id, fileId }: Attachment, userId: string, transcript: string) {
  const otherUserIds = waitingUserIds(core).get(id);
  if (otherUserIds) {
    otherUserIds.add(userId);
    return;
  }
  const userIds = new Set([userId]);
  waitingUserIds(core).set(id, userIds);
  const finish = () => {
    // The server was closed or its data reset meanwhile.
    if (core.isClosed || !waitingUserIds(core).delete(id)) return;
    if (core.switches.transcription === 'done') {
      core.db.run('UPDATE attachments SET transcript = ? WHERE fileId = ?', transcript, fileId);
    }
    core.events.sendToAccounts(userIds, 'attachment.transcribed', { attachmentId: id });
  };
  setTimeout(finish, TRANSCRIPTION_MS).unref();
}
