/** Files of chats: upload sessions, URLs for reading and writing, copies for other chats. */
import { randomUUID } from 'node:crypto';
import type { Core } from '../core/core.ts';
import { fail } from '../core/errors.ts';
import { integer, text } from '../core/input.ts';
import { defineRoutes } from '../core/routes.ts';
import { createDownloadUrl, createUploadUrl } from './attachments-storage.ts';
import {
  type Attachment,
  findAttachment,
  insertAttachment,
  isRangeReceived,
  type Range,
  removeAttachment,
} from './attachments-store.ts';
import { findChatAccess, findMessageAccess, isOwnerOrAdmin, requireChatAccess } from './chat-access.ts';
import { assertCanWrite } from './messages-rights.ts';
import { findMessage } from './messages-store.ts';

const MAX_SIZE = 4 * 1024 ** 3;

/** Clients take a 404 from the stream endpoints to mean that this server does not support streaming. */
const STREAM_ERROR_STATUS = 403;

export const attachmentRoutes = defineRoutes((api) => {
  api.post('/conversations/:id/attachments', async ({ core, account, params, body }) => {
    assertCanWrite(core, requireChatAccess(core, params.id, account.id));
    const size = integer(body, 'size');
    if (size > MAX_SIZE) throw fail(413, 'files may have up to 4 GiB');
    const id = randomUUID();
    const attachment: Attachment = {
      id,
      fileId: id,
      conversationId: params.id,
      uploaderId: account.id,
      size,
      partSize: size > core.switches.singleLimit ? core.switches.partSize : null,
      status: 'OPEN',
      held: '[]',
      transcript: null,
      createdAt: core.clock.iso(),
      postId: null,
    };
    await core.files.create(id);
    insertAttachment(core, attachment);
    const singleUploadUrl = attachment.partSize ? undefined : createUploadUrl(core, attachment);
    return { attachmentId: id, ...describeUploadKind(attachment), singleUploadUrl };
  });

  api.get('/attachments/:id/status', ({ core, account, params }) => {
    const attachment = requireOwnUpload(core, params.id, account.id);
    const { status, partSize } = attachment;
    const uploadedParts = listParts(attachment)
      .filter(({ range }) => isRangeReceived(attachment, range))
      .map(({ partNumber }) => ({ partNumber }));
    return { status, ...describeUploadKind(attachment), ...(partSize ? { uploadedParts } : {}) };
  });

  api.get('/attachments/:id/part-urls', ({ core, account, params, query }) => {
    const attachment = requireOwnUpload(core, params.id, account.id);
    const parts = listParts(attachment);
    const from = integer(query, 'from', { min: 1, max: parts.length });
    const to = integer(query, 'to', { min: from, max: parts.length });
    const urls = parts.slice(from - 1, to).map(({ partNumber, range }) => ({
      partNumber,
      url: createUploadUrl(core, attachment, range),
    }));
    return { urls };
  });

  api.get('/attachments/:id/stream-upload', ({ core, account, params }) => {
    assertStreamingEnabled(core);
    const attachment = requireOwnUpload(core, params.id, account.id, STREAM_ERROR_STATUS);
    const { uploadKind, partSize } = describeUploadKind(attachment);
    return { url: createUploadUrl(core, attachment), uploadKind, partSize };
  });

  api.post('/attachments/:id/complete', ({ core, account, params }) => {
    const attachment = requireOwnUpload(core, params.id, account.id);
    if (attachment.status === 'COMPLETED') return;
    if (attachment.status === 'ABORTED' || !isRangeReceived(attachment, [0, attachment.size])) {
      throw fail(400, 'the upload is incomplete');
    }
    core.db.run("UPDATE attachments SET status = 'COMPLETED' WHERE id = ?", attachment.id);
  });

  api.post('/attachments/:id/abort', async ({ core, account, params }) => {
    const attachment = requireOwnUpload(core, params.id, account.id);
    // A message may already contain the file.
    if (attachment.status === 'COMPLETED') throw fail(409, 'this upload is already complete');
    core.db.run("UPDATE attachments SET status = 'ABORTED' WHERE id = ?", attachment.id);
    await core.files.remove(attachment.fileId);
  });

  api.get('/attachments/:id/download-url', ({ core, account, params }) => ({
    url: createDownloadUrl(core, requireReadableAttachment(core, params.id, account.id)),
  }));

  api.get('/attachments/:id/stream-download', ({ core, account, params }) => {
    assertStreamingEnabled(core);
    const attachment = requireReadableAttachment(core, params.id, account.id, STREAM_ERROR_STATUS);
    return { url: createDownloadUrl(core, attachment) };
  });

  api.post('/attachments/:id/forward', ({ core, account, params, body }) => {
    const source = requireReadableAttachment(core, params.id, account.id);
    const target = requireChatAccess(core, text(body, 'targetConversationId', { max: 100 }), account.id);
    assertCanWrite(core, target);
    const copy = {
      ...source,
      id: randomUUID(),
      conversationId: target.chat.id,
      uploaderId: account.id,
      createdAt: core.clock.iso(),
      postId: null,
    };
    insertAttachment(core, copy);
    return { attachmentId: copy.id, size: copy.size };
  });

  api.delete('/attachments/:id', async ({ core, account, params }) => {
    const attachment = findAttachment(core, params.id);
    const chatAccess = attachment && findChatAccess(core, attachment.conversationId, account.id);
    const isOwn = attachment?.uploaderId === account.id;
    if (!attachment || !(chatAccess || isOwn)) throw fail(404, 'no such file');
    const isChannelAdmin =
      chatAccess?.chat.kind === 'channel' && isOwnerOrAdmin(chatAccess, 'delete_messages');
    if (!isOwn && !isChannelAdmin) throw fail(403, 'only its sender may delete a file');
    await removeAttachment(core, attachment);
    return undefined;
  });
});

/** Returns undefined unless the file is complete and in a chat or post that the user may read. */
export function findReadableAttachment(core: Core, id: string, userId: string) {
  const attachment = findAttachment(core, id);
  if (attachment?.status !== 'COMPLETED') return undefined;
  const { conversationId, postId } = attachment;
  const post = postId && findMessage(core, conversationId, postId);
  const canRead = post
    ? !post.deletedAt && findMessageAccess(core, post, userId)
    : findChatAccess(core, conversationId, userId);
  return canRead ? attachment : undefined;
}

export function requireReadableAttachment(core: Core, id: string, userId: string, errorStatus = 404) {
  const attachment = findReadableAttachment(core, id, userId);
  if (!attachment) throw fail(errorStatus, 'no such file');
  return attachment;
}

function requireOwnUpload(core: Core, id: string, userId: string, errorStatus = 404) {
  const attachment = findAttachment(core, id);
  if (attachment?.uploaderId !== userId) throw fail(errorStatus, 'no such upload');
  return attachment;
}

function assertStreamingEnabled(core: Core) {
  if (!core.switches.stream) throw fail(404, 'no streaming');
}

function describeUploadKind({ size, partSize }: Attachment) {
  if (!partSize) return { uploadKind: 'SINGLE' };
  return { uploadKind: 'MULTIPART', partSize, partCount: Math.ceil(size / partSize) };
}

/** Returns no parts if the file is uploaded in one piece. */
function listParts({ size, partSize }: Attachment) {
  if (!partSize) return [];
  return Array.from({ length: Math.ceil(size / partSize) }, (_, index) => {
    const range: Range = [index * partSize, Math.min((index + 1) * partSize, size)];
    return { partNumber: index + 1, range };
  });
}
