import { forwardAttachment } from '@/api/attachments-api';
import { bytesToBase64, joinBytes } from '@/crypto/encoding';
import { digestPiece } from '@/crypto/record-cipher';
import { documentPath, readText, writeText } from '@/platform/files';
import { downloadStoredFile, getStoredFileUri, getStoredFileUriSync } from '@/platform/stored-files';
import { type CachedAttachment, finalAttachmentPath, openUploadSource } from './cache';

/** Content that the server already has, so that sending it again needs no upload. */
interface KnownFile {
  sha256: string;
  plainSize: number;
  /** The copies on the server, newest first. */
  ids: { attachmentId: string; keyB64: string }[];
  at: number;
}

const PATH = documentPath('known-attachments.json');
const MIN_SIZE = 32 * 1024;
const MAX_SIZE = 512 * 1024 * 1024;
const MAX_FILES = 3000;
const MAX_COPIES = 4;
const DIGEST_CHUNK_BYTES = 1024 * 1024;
const SAVE_DELAY_MS = 1500;

let knownFiles: Promise<KnownFile[]> | null = null;
let isSaveScheduled = false;

function loadKnownFiles(): Promise<KnownFile[]> {
  knownFiles ??= readText(PATH)
    .then((text) => JSON.parse(text ?? '[]'))
    .then((list) => (Array.isArray(list) ? list : []))
    .catch(() => []);
  return knownFiles;
}

function saveKnownFiles(files: KnownFile[]) {
  knownFiles = Promise.resolve(files);
  if (isSaveScheduled) return;
  isSaveScheduled = true;
  setTimeout(async () => {
    isSaveScheduled = false;
    // If this fails, files are just uploaded again.
    await writeText(PATH, JSON.stringify(await loadKnownFiles())).catch(() => {});
  }, SAVE_DELAY_MS);
}

const isIndexedSize = (plainSize: number) => plainSize >= MIN_SIZE && plainSize <= MAX_SIZE;

/** Identifies content regardless of its name and key. The hash never leaves the device. */
export async function sha256PlainFile(uri: string): Promise<string> {
  const file = await openUploadSource(uri);
  const digests: Uint8Array[] = [];
  try {
    for (let offset = 0; offset < file.size(); offset += DIGEST_CHUNK_BYTES) {
      digests.push(await digestPiece(await file.read(offset, DIGEST_CHUNK_BYTES)));
    }
  } finally {
    await file.close();
  }
  // The prefix marks a hash of chunk hashes, which differs from the SHA-256 of the whole file.
  return `c1:${bytesToBase64(await digestPiece(joinBytes(...digests)))}`;
}

const createContentCheck = (digest: string, plainSize: number) => (file: KnownFile) =>
  file.sha256 === digest && file.plainSize === plainSize;

async function addKnownFile(digest: string, plainSize: number, attachmentId: string, keyB64: string) {
  const files = await loadKnownFiles();
  const isSame = createContentCheck(digest, plainSize);
  const copies = files.find(isSame)?.ids.filter((copy) => copy.attachmentId !== attachmentId) ?? [];
  const ids = [{ attachmentId, keyB64 }, ...copies].slice(0, MAX_COPIES);
  const newestFile: KnownFile = { sha256: digest, plainSize, ids, at: Date.now() };
  saveKnownFiles([newestFile, ...files.filter((file) => !isSame(file))].slice(0, MAX_FILES));
}

/** Never rejects, so callers need not await it. */
export async function rememberKnownFile(
  uri: string,
  plainSize: number,
  attachmentId: string,
  keyB64: string,
): Promise<void> {
  if (!isIndexedSize(plainSize)) return;
  try {
    await addKnownFile(await sha256PlainFile(uri), plainSize, attachmentId, keyB64);
  } catch {
    // At worst the file is uploaded again.
  }
}

export async function rememberDownloadedFile(attachment: CachedAttachment): Promise<void> {
  const uri = await getStoredFileUri(finalAttachmentPath(attachment));
  if (uri) await rememberKnownFile(uri, attachment.plainSize, attachment.attachmentId, attachment.keyB64);
}

/** Has the server copy the same content for another chat; returns null if the file must be uploaded. */
export async function reuseKnownAttachment(
  uri: string,
  plainSize: number,
  conversationId: string,
): Promise<{ attachmentId: string; keyB64: string; size: number } | null> {
  if (!isIndexedSize(plainSize)) return null;
  // Hashing is only worthwhile if a known file has the same size.
  if (!(await loadKnownFiles()).some((file) => file.plainSize === plainSize)) return null;
  const digest = await sha256PlainFile(uri).catch(() => null);
  if (digest === null) return null;
  const isSame = createContentCheck(digest, plainSize);
  const knownFile = (await loadKnownFiles()).find(isSame);
  for (const { attachmentId, keyB64 } of knownFile?.ids ?? []) {
    try {
      const copy = await forwardAttachment(attachmentId, conversationId);
      await addKnownFile(digest, plainSize, copy.attachmentId, keyB64);
      return { ...copy, keyB64 };
    } catch {
      // Forgets the copy that could not be reused, and tries the next.
      const withoutCopy = (file: KnownFile) => ({
        ...file,
        ids: file.ids.filter((copy) => copy.attachmentId !== attachmentId),
      });
      const files = await loadKnownFiles();
      saveKnownFiles(files.map((file) => (isSame(file) ? withoutCopy(file) : file)));
    }
  }
  return null;
}

export const isRemoteUri = (uri: string): boolean => /^https?:\/\//i.test(uri);

/** Downloads a file from the web so that it can be encrypted and sent. */
export async function downloadRemoteForUpload(url: string, name: string): Promise<string> {
  const path = `${Date.now()}-${name.replace(/[^A-Za-z0-9._-]/g, '_')}`;
  const status = await downloadStoredFile(url, path, 0);
  const uri = (await getStoredFileUri(path)) ?? getStoredFileUriSync(path);
  if (status >= 400 || !uri) throw new Error(`download failed: ${status}`);
  return uri;
}
