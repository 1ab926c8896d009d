import { getActiveAccountScope, sanitizeAccountScope } from '@/core/account-scope';
import type { MiniAppCachedSession } from '@/model/types/bots';
import {
  deleteFile,
  deleteFolder,
  documentPath,
  listFolder,
  moveFile,
  readTextNow,
  writeBytes,
  writeText,
} from '@/platform/files';
import { parseJson } from '@/tools/parse-json';

/** A folder for each bot, with a list of what was fetched and a file for each body. */
const FOLDER = 'mini-app-cache';
const LIST = 'meta.json';
const UNFINISHED_LIST = 'meta.new';

/** What the server has told of how long a body is good. */
export interface Validators {
  /** Milliseconds since 1970. */
  checkedAt: number;
  etag?: string;
  lastModified?: string;
  maxAgeMs?: number;
}

export interface MiniAppCachedResource extends Validators {
  file: string;
  /** Without parameters. */
  mime: string;
  /** In bytes. */
  size: number;
}

export interface MiniAppCacheMeta {
  version: 1;
  /** Whose launch data it is: somebody else on this device has no copy. */
  ownerUserId: string | null;
  botUserId: string;
  /** Of the start page, without fragment. */
  url: string;
  lastOpenedAt: number;
  /** Or since when it is known to be too big. */
  updatedAt: number;
  totalBytes: number;
  tooBig?: boolean;
  session?: MiniAppCachedSession;
  html?: MiniAppCachedResource;
  /** By path and query of their addresses. */
  resources: Record<string, MiniAppCachedResource>;
}

export const newCopy = (botUserId: string, url: string): MiniAppCacheMeta => ({
  version: 1,
  ownerUserId: getActiveAccountScope(),
  botUserId,
  url,
  lastOpenedAt: Date.now(),
  updatedAt: Date.now(),
  totalBytes: 0,
  resources: {},
});

const bodiesOf = ({ html, resources }: MiniAppCacheMeta) => [
  ...(html ? [html] : []),
  ...Object.values(resources),
];

export const bytesOf = (copy: MiniAppCacheMeta): number =>
  bodiesOf(copy).reduce((sum, { size }) => sum + size, 0);

const folderOf = (botUserId: string) => documentPath(`${FOLDER}/${sanitizeAccountScope(botUserId)}`);
export const copyPath = (botUserId: string, file: string): string => `${folderOf(botUserId)}/${file}`;

/** By the names of their folders, which stand for the bots' ids. */
export const listCopies = (): string[] => [
  ...new Set(listFolder(documentPath(FOLDER)).map((name) => name.split('/')[0]!)),
];

export function readCopy(botUserId: string): MiniAppCacheMeta | null {
  try {
    const copy = parseJson(readTextNow(copyPath(botUserId, LIST))) as MiniAppCacheMeta | null;
    return copy?.version === 1 && copy.ownerUserId === getActiveAccountScope() ? copy : null;
  } catch {
    return null; // what cannot be read is made anew
  }
}

let lastFile = 0;

/** It belongs to the copy as soon as this is saved. */
export async function writeBody(botUserId: string, bytes: Uint8Array) {
  const file = `f${Date.now().toString(36)}${++lastFile}`;
  await writeBytes(copyPath(botUserId, file), bytes);
  return { file, size: bytes.length };
}

/** The app may be ended in the middle of it: until the new list is whole, the old one and its files stay. */
export async function saveCopy(copy: MiniAppCacheMeta): Promise<void> {
  const { botUserId } = copy;
  await writeText(
    copyPath(botUserId, UNFINISHED_LIST),
    JSON.stringify({ ...copy, totalBytes: bytesOf(copy) }),
  );
  await moveFile(copyPath(botUserId, UNFINISHED_LIST), copyPath(botUserId, LIST));
  const needed = new Set([LIST, ...bodiesOf(copy).map(({ file }) => file)]);
  for (const file of listFolder(folderOf(botUserId))) {
    if (!needed.has(file)) await deleteFile(copyPath(botUserId, file));
  }
}

export const deleteCopy = (botUserId: string): Promise<void> => deleteFolder(folderOf(botUserId));

export const deleteAllCopies = (): Promise<void> => deleteFolder(documentPath(FOLDER));
