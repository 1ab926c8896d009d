import { getActiveAccountScope, sanitizeAccountScope } from '@/core/account-scope';
import type { MiniAppCachedSession } from '@/model/types/bots';
import {
  deleteFile,
  deleteFolder,
  documentPath,
  listFolder,
  moveFile,
  readTextSync,
  writeBytes,
  writeText,
} from '@/platform/files';
import { parseJson } from '@/tools/parse-json';

/**
 * Offline copies of mini apps: one folder per bot, with a list of what was fetched and one file per response
 * body.
 */
const FOLDER = 'mini-app-cache';
const LIST = 'meta.json';
const UNFINISHED_LIST = 'meta.new';

/** What the server said about how long a response body is valid. */
export interface Validators {
  /** In milliseconds since the epoch. */
  checkedAt: number;
  etag?: string;
  lastModified?: string;
  maxAgeMs?: number;
}

export interface MiniAppCachedResource extends Validators {
  file: string;
  /** The MIME type without parameters. */
  mime: string;
  /** In bytes. */
  size: number;
}

export interface MiniAppCacheMeta {
  version: 1;
  /** Whose launch data it contains: other users of this device cannot open the copy. */
  ownerUserId: string | null;
  botUserId: string;
  /** The URL of the start page, without its fragment. */
  url: string;
  lastOpenedAt: number;
  /** When the copy was last updated, or found to be too big. */
  updatedAt: number;
  totalBytes: number;
  tooBig?: boolean;
  session?: MiniAppCachedSession;
  html?: MiniAppCachedResource;
  /** By the path and query of their URLs. */
  resources: Record<string, MiniAppCachedResource>;
}

export const createCopy = (botUserId: string, url: string): MiniAppCacheMeta => ({
  version: 1,
  ownerUserId: getActiveAccountScope(),
  botUserId,
  url,
  lastOpenedAt: Date.now(),
  updatedAt: Date.now(),
  totalBytes: 0,
  resources: {},
});

const listBodies = ({ html, resources }: MiniAppCacheMeta) => [
  ...(html ? [html] : []),
  ...Object.values(resources),
];

export const getTotalBytes = (copy: MiniAppCacheMeta): number =>
  listBodies(copy).reduce((sum, { size }) => sum + size, 0);

const getFolder = (botUserId: string) => documentPath(`${FOLDER}/${sanitizeAccountScope(botUserId)}`);
export const copyPath = (botUserId: string, file: string): string => `${getFolder(botUserId)}/${file}`;

/** Lists the copies by folder name, which stands for the bot's id. */
export const listCopies = (): string[] => [
  ...new Set(listFolder(documentPath(FOLDER)).map((name) => name.split('/')[0]!)),
];

export function readCopy(botUserId: string): MiniAppCacheMeta | null {
  try {
    const copy = parseJson(readTextSync(copyPath(botUserId, LIST))) as MiniAppCacheMeta | null;
    return copy?.version === 1 && copy.ownerUserId === getActiveAccountScope() ? copy : null;
  } catch {
    return null; // an unreadable copy is replaced
  }
}

let lastFile = 0;

/** Writes a body, which becomes part of the copy with the next `saveCopy`. */
export async function writeBody(botUserId: string, bytes: Uint8Array) {
  const file = `f${Date.now().toString(36)}${++lastFile}`;
  await writeBytes(copyPath(botUserId, file), bytes);
  return { file, size: bytes.length };
}

/**
 * Saves the list of a copy. The app may be killed halfway: the old list and its files stay until the new one
 * is complete.
 */
export async function saveCopy(copy: MiniAppCacheMeta): Promise<void> {
  const { botUserId } = copy;
  await writeText(
    copyPath(botUserId, UNFINISHED_LIST),
    JSON.stringify({ ...copy, totalBytes: getTotalBytes(copy) }),
  );
  await moveFile(copyPath(botUserId, UNFINISHED_LIST), copyPath(botUserId, LIST));
  const needed = new Set([LIST, ...listBodies(copy).map(({ file }) => file)]);
  for (const file of listFolder(getFolder(botUserId))) {
    if (!needed.has(file)) await deleteFile(copyPath(botUserId, file));
  }
}

export const deleteCopy = (botUserId: string): Promise<void> => deleteFolder(getFolder(botUserId));

export const deleteAllCopies = (): Promise<void> => deleteFolder(documentPath(FOLDER));
