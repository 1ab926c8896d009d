import { randomBytes } from 'node:crypto';
import { encryptFile, RECORD_BYTES } from '../../server/demo/encrypt-file.ts';
import type { MessageAttachment } from '../../src/model/contents/attachments.ts';
import { callApiAs, sendMessagesAs } from '../browser/control.ts';

/** What a message says about its file, except where it is stored and how to decrypt it. */
export type FileDescription = Omit<MessageAttachment, 'attachmentId' | 'keyB64' | 'size' | 'plainSize'>;

/** Length, nonce and authentication tag of an encrypted record. */
const RECORD_OVERHEAD_BYTES = 44;

type FileSource = [
  description: FileDescription,
  plainSize: number,
  read: (start: number, length: number) => Uint8Array,
];

/** Sends a file to another user, encrypted as the app does it, in the pieces that `read` returns. */
export async function sendEncryptedFile(
  pageUrl: string | undefined,
  username: string,
  userId: string,
  ...file: FileSource
) {
  const { conversation } = await callApiAs<{ conversation: { id: string } }>(
    pageUrl,
    username,
    'POST',
    '/conversations/direct',
    { userId },
  );
  await sendEncryptedFileTo(pageUrl, username, conversation.id, ...file);
}

/** Sends an encrypted file to an existing chat. */
export async function sendEncryptedFileTo(
  pageUrl: string | undefined,
  username: string,
  chatId: string,
  ...file: FileSource
) {
  await sendMessagesAs(pageUrl, username, chatId, [
    await uploadEncryptedFile(pageUrl, username, chatId, '', ...file),
  ]);
}

/** Uploads an encrypted file, and returns the text of the message that contains it. */
export async function uploadEncryptedFile(
  pageUrl: string | undefined,
  username: string,
  chatId: string,
  caption: string,
  ...[description, plainSize, read]: FileSource
): Promise<string> {
  const post = <Result>(path: string, body: object) =>
    callApiAs<Result>(pageUrl, username, 'POST', path, body);
  const recordCount = Math.ceil(plainSize / RECORD_BYTES);
  const size = plainSize + recordCount * RECORD_OVERHEAD_BYTES;
  const { attachmentId } = await post<{ attachmentId: string }>(`/conversations/${chatId}/attachments`, {
    size,
  });
  const uploadPath = `/attachments/${attachmentId}/stream-upload`;
  const { url } = await callApiAs<{ url: string }>(pageUrl, username, 'GET', uploadPath);

  const key = randomBytes(32);
  let offset = 0;
  for (let index = 0; index < recordCount; index++) {
    const start = index * RECORD_BYTES;
    const body = encryptFile(read(start, Math.min(RECORD_BYTES, plainSize - start)), key, index);
    const headers = { 'Content-Range': `bytes ${offset}-${offset + body.length - 1}/${size}` };
    const { status } = await fetch(url, { method: 'PUT', headers, body });
    if (status >= 300) throw new Error(`uploading ${description.name} failed: ${status}`);
    offset += body.length;
  }
  await post(`/attachments/${attachmentId}/complete`, {});
  const file = { ...description, attachmentId, keyB64: key.toString('base64'), size, plainSize };
  return ` ATT1 ${JSON.stringify({ c: caption, a: [file] })}`;
}
