import { documentPath, readText, writeText } from '@/platform/files';
import { isOver } from '@/tools/is-over';

const PATH = documentPath('attachment-opened.json');
/** A file opened again within an hour keeps its earlier time. */
const UPDATE_INTERVAL_MS = 3_600_000;
const SAVE_DELAY_MS = 5000;

/** When each file was last opened, in milliseconds since the epoch. Eviction starts with the oldest. */
const openedAt = new Map<string, number>();
let isSaveScheduled = false;

const loading = readText(PATH)
  .then((text) => {
    const stored = JSON.parse(text ?? '{}') as Record<string, number>;
    for (const [path, time] of Object.entries(stored)) if (!openedAt.has(path)) openedAt.set(path, time);
  })
  .catch(() => {}); // if unreadable, eviction goes by the download times

function save() {
  if (isSaveScheduled) return;
  isSaveScheduled = true;
  setTimeout(async () => {
    isSaveScheduled = false;
    await loading;
    // The next change retries.
    await writeText(PATH, JSON.stringify(Object.fromEntries(openedAt))).catch(() => {});
  }, SAVE_DELAY_MS);
}

export const getAttachmentOpenedAt = (path: string): number => openedAt.get(path) ?? 0;

export function recordAttachmentOpened(path: string) {
  if (!isOver(getAttachmentOpenedAt(path), UPDATE_INTERVAL_MS)) return;
  openedAt.set(path, Date.now());
  save();
}

export function forgetAttachmentOpened(paths: string[]) {
  for (const path of paths) openedAt.delete(path);
  if (paths.length > 0) save();
}
