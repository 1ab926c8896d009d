import { bytesToText, textToBytes } from '@/crypto/encoding';
import { decryptRecords, encryptRecords } from '@/crypto/encrypted-files';
import { isAttachmentId, type MessageAttachment, readableFileName } from '@/model/contents/attachments';
import { createPeriodicYield } from '@/platform/periodic-yield';
import { sanitizeFileName } from '@/platform/sanitize-file-name';
import {
  deleteStoredFile,
  findStoredFile,
  getStoredFileUri,
  getStoredFileUriSync,
  listStoredFiles,
  moveStoredFile,
  openSource,
  openStoredFile,
  readStoredFile,
  storedFilesReady,
} from '@/platform/stored-files';
import type { SourceFile, StoredFile } from '@/platform/stored-files-types';
import { isDeviceFullError } from '@/storage/db-errors';
import { createKeyedQueue } from '@/tools/keyed-queue';
import { recordAttachmentOpened } from './last-opened';

/** What is needed to find or decrypt the file of an attachment. */
export type CachedAttachment = Pick<
  MessageAttachment,
  'attachmentId' | 'name' | 'keyB64' | 'size' | 'plainSize'
>;

export const DOWNLOAD_FOLDER = 'attachments';
const UPLOAD_FOLDER = 'uploads';
/** Files of unsent messages that were moved back into the composer. */
export const COMPOSER_FILES_FOLDER = 'taken-back';
export const DOWNLOAD_CHUNK_SIZE = 4 * 1024 * 1024;
const MAX_NAME_BYTES = 255;

// File names

/**
 * Shortens a name to what file systems allow, but keeps the extension: other apps identify the file type by
 * it.
 */
export function truncateFileName(name: string): string {
  const extension = /\.[^.]{1,16}$/.exec(name)?.[0] ?? '';
  const stem = extension ? name.slice(0, -extension.length) : name;
  const maxBytes = MAX_NAME_BYTES - textToBytes(extension).length;
  const bytes = textToBytes(stem.slice(0, maxBytes)); // every character takes at least one byte
  if (bytes.length <= maxBytes) return stem.slice(0, maxBytes) + extension;
  return bytesToText(bytes.subarray(0, maxBytes)).replace(/\uFFFD$/, '') + extension; // a truncated character
}

function attachmentPath(attachmentId: string, suffix: string): string {
  if (!isAttachmentId(attachmentId)) throw new Error('not a valid attachment id');
  return `${DOWNLOAD_FOLDER}/${attachmentId}${suffix}`;
}

/** Returns the path of the decrypted file. It exists only once the whole attachment is on the device. */
export function finalAttachmentPath({
  attachmentId,
  name,
}: Pick<CachedAttachment, 'attachmentId' | 'name'>): string {
  const safeName = sanitizeFileName(readableFileName(name).replace(/[/\\]/g, '_')) || 'file';
  attachmentPath(attachmentId, ''); // throws if the id is not valid
  return `${DOWNLOAD_FOLDER}/${truncateFileName(`${attachmentId}-${safeName}`)}`;
}

/** Returns the path of a decrypted file that is still being written. */
export const unfinishedFile = (attachmentId: string) => attachmentPath(attachmentId, '.opening');
export const streamDownloadFile = (attachmentId: string) => attachmentPath(attachmentId, '.stream.enc');
export const chunkFolder = (attachmentId: string) => attachmentPath(attachmentId, '.parts');
export const chunkFile = (attachmentId: string, index: number) => `${chunkFolder(attachmentId)}/${index}`;
export const uploadCacheFile = (transferId: string) => `${UPLOAD_FOLDER}/${transferId}.enc`;
/** Returns the path for a copy of a picked file whose own URI is temporary. */
export const uploadSourceFile = (transferId: string) => `${UPLOAD_FOLDER}/${transferId}.source`;

// Files on the device

/** Runs one task per path at a time, so that lookups wait for a sent file that is being stored. */
export const storedFileQueue = createKeyedQueue();

/** Returns a URI for images and players, or null. */
export async function getFinalAttachmentPathIfCached(attachment: CachedAttachment): Promise<string | null> {
  if (!isAttachmentId(attachment.attachmentId)) return null;
  const path = finalAttachmentPath(attachment);
  const uri = await storedFileQueue(path, () => getStoredFileUri(path));
  if (uri) recordAttachmentOpened(path);
  return uri;
}

/**
 * Like `getFinalAttachmentPathIfCached`, but synchronous, for the first frame. Null may also mean that it is
 * not known yet.
 */
export function getFinalAttachmentPathIfCachedSync(attachment: CachedAttachment): string | null {
  if (!isAttachmentId(attachment.attachmentId)) return null;
  const path = finalAttachmentPath(attachment);
  const uri = getStoredFileUriSync(path);
  if (uri) recordAttachmentOpened(path);
  return uri;
}

export async function readFinalAttachmentBytes(
  attachment: CachedAttachment,
  offset: number,
  length: number,
): Promise<Uint8Array | null> {
  return readBytes(finalAttachmentPath(attachment), offset, length);
}

export const streamDownloadSize = (attachmentId: string): number =>
  findStoredFile(streamDownloadFile(attachmentId))?.size ?? 0;

/** Returns null until all of these bytes have arrived. */
export async function readStreamDownloadBytes(
  attachmentId: string,
  offset: number,
  length: number,
): Promise<Uint8Array | null> {
  if (streamDownloadSize(attachmentId) < offset + length) return null;
  return readBytes(streamDownloadFile(attachmentId), offset, length);
}

const readBytes = async (path: string, offset: number, length: number): Promise<Uint8Array | null> =>
  findStoredFile(path) ? readStoredFile(path, offset, length) : null;

// Encrypting uploads

export const getUploadCacheSize = (transferId: string): number | null =>
  findStoredFile(uploadCacheFile(transferId))?.size ?? null;

/** Also deletes the pieces that phones copy to send them, which stay if the app is closed meanwhile. */
export async function deleteUploadCache(transferId: string): Promise<void> {
  await storedFilesReady;
  const path = uploadCacheFile(transferId);
  const files = listStoredFiles(UPLOAD_FOLDER).filter(({ name }) => name.startsWith(path));
  await Promise.all(files.map(({ name }) => deleteStoredFile(name).catch(() => {})));
}

export async function openUploadSource(uri: string): Promise<SourceFile> {
  const source = await openSource(uri);
  if (!source) throw new Error('Source file not found');
  return source;
}

export async function plainFileSize(uri: string): Promise<number> {
  const source = await openUploadSource(uri);
  const size = source.size();
  await source.close();
  return size;
}

/** `onProgress` receives the number of encrypted bytes so far; if it throws, the encryption stops. */
export async function encryptToUploadCache(
  transferId: string,
  uri: string,
  { keyB64, onProgress }: { keyB64: string; onProgress?(bytes: number): void },
): Promise<{ size: number; plainSize: number }> {
  const source = await openUploadSource(uri);
  await deleteStoredFile(uploadCacheFile(transferId));
  const encryptedFile = await openStoredFile(uploadCacheFile(transferId));
  const pause = createPeriodicYield();
  const plainSize = source.size();
  let size = 0;
  try {
    for await (const record of encryptRecords(source, keyB64)) {
      const { length } = record; // `write` may transfer the buffer
      await encryptedFile.write(size, record);
      size += length;
      onProgress?.(size);
      await pause();
    }
    return { size, plainSize };
  } finally {
    await Promise.all([source.close(), encryptedFile.close()]);
  }
}

// Decrypting downloads

const decryptionQueue = createKeyedQueue();

/** Decrypts one file at a time, each under a temporary name until it is complete. */
function decryptCipherFile(attachment: CachedAttachment, openEncrypted: () => Promise<SourceFile>) {
  return decryptionQueue('all', async () => {
    const { attachmentId, keyB64, plainSize, size } = attachment;
    if (!plainSize && size !== 0) {
      throw new Error('Cannot finalize download: attachment has no known plaintext size');
    }
    const temporaryPath = unfinishedFile(attachmentId);
    await deleteStoredFile(temporaryPath);
    const [encryptedFile, decryptedFile] = await Promise.all([
      openEncrypted(),
      openStoredFile(temporaryPath),
    ]);
    const pause = createPeriodicYield();
    try {
      let offset = 0;
      for await (const plain of decryptRecords(encryptedFile, keyB64, plainSize)) {
        const { length } = plain;
        await decryptedFile.write(offset, plain);
        offset += length;
        await pause();
      }
    } catch (error) {
      await decryptedFile.close();
      await deleteStoredFile(temporaryPath);
      throw error;
    } finally {
      await encryptedFile.close();
    }
    await decryptedFile.close();
    await moveStoredFile(temporaryPath, finalAttachmentPath(attachment));
  });
}

/**
 * Deletes the encrypted file even if decryption fails, so that the next attempt downloads it again. Keeps it
 * if the device is full.
 */
async function decryptAndDelete(
  attachment: CachedAttachment,
  openEncrypted: () => Promise<SourceFile>,
  encryptedPath: string,
) {
  await decryptCipherFile(attachment, openEncrypted).catch(async (error) => {
    if (!isDeviceFullError(error)) await deleteStoredFile(encryptedPath);
    throw error;
  });
  await deleteStoredFile(encryptedPath);
}

export function finalizeStreamedDownload(attachment: CachedAttachment): Promise<void> {
  const path = streamDownloadFile(attachment.attachmentId);
  return decryptAndDelete(attachment, () => openStoredFile(path), path);
}

/** Opens the downloaded chunks so that they read as a single file. */
async function openJoinedChunks(attachmentId: string, count: number): Promise<SourceFile> {
  const chunks = await Promise.all(
    Array.from({ length: count }, (_, index) => openStoredFile(chunkFile(attachmentId, index))),
  );
  return {
    size: () => chunks.reduce((size, chunk) => size + chunk.size(), 0),
    async read(offset, length) {
      const bytes = new Uint8Array(length);
      let filled = 0;
      while (filled < length) {
        const position = offset + filled;
        const chunk = chunks[Math.floor(position / DOWNLOAD_CHUNK_SIZE)];
        const piece = await chunk?.read(position % DOWNLOAD_CHUNK_SIZE, length - filled);
        if (!piece?.length) return bytes.slice(0, filled);
        bytes.set(piece, filled);
        filled += piece.length;
      }
      return bytes;
    },
    close: async () => void (await Promise.all(chunks.map((chunk) => chunk.close()))),
  };
}

export function finalizeDownload(attachment: CachedAttachment, chunkCount: number): Promise<void> {
  const { attachmentId } = attachment;
  return decryptAndDelete(
    attachment,
    () => openJoinedChunks(attachmentId, chunkCount),
    chunkFolder(attachmentId),
  );
}

/** Returns whether the chunk is complete: one cut short by a lost connection is downloaded again. */
export function chunkExists(attachmentId: string, index: number, size: number): boolean {
  const expectedSize = Math.min(DOWNLOAD_CHUNK_SIZE, size - index * DOWNLOAD_CHUNK_SIZE);
  return findStoredFile(chunkFile(attachmentId, index))?.size === expectedSize;
}

export async function deleteStreamDownload(attachmentId: string): Promise<void> {
  await deleteStoredFile(streamDownloadFile(attachmentId)).catch(() => {});
}

export const listEncryptedUploads = (): StoredFile[] =>
  listStoredFiles(UPLOAD_FOLDER).filter(({ name }) => name.endsWith('.enc'));

/** Lists decrypted files only, without unfinished downloads. */
export const listDecryptedFiles = (): StoredFile[] =>
  listStoredFiles(DOWNLOAD_FOLDER).filter(({ name }) => !/\.parts\/|\.stream\.enc$|\.opening$/.test(name));
