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

const TEXT = 'Локальный сервер не умеет слушать, поэтому расшифровка у него всегда одна и та же.';
const LISTENING_MS = 1000;

/** Users waiting for the transcript of a file. */
const waiting = perServer(() => new Map<string, Set<string>>());

export const transcriptRoutes = defineRoutes((api) => {
  api.post('/attachments/:id/transcription', ({ core, account, params, body }) => {
    const attachment = requireReadableAttachment(core, params.id, account.id);
    const key = Buffer.from(text(body, 'keyB64', { max: 44 }), 'base64');
    if (key.length !== 32) throw fail(400, 'bad or missing field: keyB64');
    if (!attachment.transcript && core.switches.transcription !== 'never') {
      listen(core, attachment, account.id, seal(key));
    }
    return describe(core, attachment);
  });

  api.get('/attachments/:id/transcription', ({ core, account, params }) =>
    describe(core, requireReadableAttachment(core, params.id, account.id)),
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
function describe(core: Core, { id: attachmentId, transcript }: Attachment) {
  if (transcript) return { attachmentId, status: 'done', textCiphertext: transcript };
  const isPending = waiting(core).has(attachmentId) || core.switches.transcription === 'never';
  return { attachmentId, status: isPending ? 'pending' : 'failed' };
}

function seal(key: Uint8Array) {
  const nonce = randomBytes(24);
  const sealed = xchacha20poly1305(key, nonce).encrypt(Buffer.from(TEXT));
  return Buffer.concat([nonce, sealed]).toString('base64');
}

function listen(core: Core, { id, fileId }: Attachment, userId: string, transcript: string) {
  const others = waiting(core).get(id);
  if (others) return others.add(userId);
  const people = new Set([userId]);
  waiting(core).set(id, people);
  const finish = () => {
    // The server was closed or its data reset meanwhile.
    if (core.isClosed || !waiting(core).delete(id)) return;
    if (core.switches.transcription === 'done') {
      core.db.run('UPDATE attachments SET transcript = ? WHERE fileId = ?', transcript, fileId);
    }
    core.events.sendToAccounts(people, 'attachment.transcribed', { attachmentId: id });
  };
  setTimeout(finish, LISTENING_MS).unref();
}
