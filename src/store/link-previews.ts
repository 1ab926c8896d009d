import { fetchLinkPreview, type LinkPreview, readLinkPreview } from '@/api/link-previews-api';
import { perAccountAndMode } from '@/core/account-store';
import { asObject } from '@/model/contents/values';
import { getSavedLinkPreviews, saveLinkPreviews } from '@/storage/ui-state';
import { isOver } from '@/tools/is-over';

/** Texts and images of linked pages, fetched once and kept for a week. */

const RUNNING_AT_ONCE = 3;
const RETRY_AFTER_MS = 1500;
const FAILURE_COUNTS_MS = 30_000;
const KEPT_FOR_MS = 7 * 24 * 60 * 60 * 1000;
const MOST_KEPT = 400;
const SAVE_AFTER_MS = 2000;

interface StoredLinkPreview {
  preview: LinkPreview;
  /** When it was fetched, in milliseconds since the epoch. */
  at: number;
}

const memory = perAccountAndMode(
  () => ({
    /** What the device has stored, read on first use. */
    stored: null as Promise<Map<string, StoredLinkPreview>> | null,
    /** Previews displayed before, available immediately. */
    shown: new Map<string, LinkPreview>(),
    failedAt: new Map<string, number>(),
    underWay: new Map<string, Promise<LinkPreview>>(),
    running: 0,
    waiting: [] as (() => void)[],
    saving: undefined as ReturnType<typeof setTimeout> | undefined,
  }),
  ({ saving }) => clearTimeout(saving),
);
type Memory = ReturnType<typeof memory>;

export const isUsefulPreview = ({ title, description, imageUrl }: LinkPreview): boolean =>
  Boolean(title || description || imageUrl);

export const cachedLinkPreview = (link: string): LinkPreview | undefined => memory().shown.get(link);

export async function getStoredLinkPreview(link: string): Promise<LinkPreview | undefined> {
  const own = memory();
  const found = (await storedIn(own)).get(link);
  if (!found || isOver(found.at, KEPT_FOR_MS)) return undefined;
  own.shown.set(link, found.preview);
  return found.preview;
}

export function linkPreviewFailed(link: string): boolean {
  const { failedAt } = memory();
  const at = failedAt.get(link);
  if (at !== undefined && !isOver(at, FAILURE_COUNTS_MS)) return true;
  failedAt.delete(link);
  return false;
}

/** Resolves with any preview, useful or not. Concurrent calls for the same link share one request. */
export async function getLinkPreview(link: string): Promise<LinkPreview> {
  if (linkPreviewFailed(link)) throw new Error('link preview failed earlier');
  const { underWay } = memory();
  const running = underWay.get(link);
  if (running) return running;
  const asking = ask(memory(), link).finally(() => underWay.delete(link));
  underWay.set(link, asking);
  return asking;
}

async function ask(own: Memory, link: string): Promise<LinkPreview> {
  if (own.running < RUNNING_AT_ONCE) own.running += 1;
  else await new Promise<void>((resolve) => own.waiting.push(resolve));
  try {
    const preview = await fetchLinkPreview(link).catch(async () => {
      await new Promise((resolve) => setTimeout(resolve, RETRY_AFTER_MS));
      return fetchLinkPreview(link);
    });
    if (isUsefulPreview(preview)) await keep(own, link, preview);
    else own.failedAt.set(link, Date.now());
    return preview;
  } catch (error) {
    own.failedAt.set(link, Date.now());
    throw error;
  } finally {
    // First come, first served.
    const next = own.waiting.shift();
    if (next) next();
    else own.running -= 1;
  }
}

function storedIn(own: Memory) {
  own.stored ??= readStored();
  return own.stored;
}

async function readStored(): Promise<Map<string, StoredLinkPreview>> {
  const stored = new Map<string, StoredLinkPreview>();
  try {
    const text = await getSavedLinkPreviews();
    for (const [link, value] of Object.entries(asObject(JSON.parse(text ?? '{}')) ?? {})) {
      const entry = asObject(value);
      const preview = readLinkPreview(entry?.preview);
      if (preview) stored.set(link, { preview, at: Number(entry?.at) || 0 });
    }
  } catch {
    // Unreadable previews are requested again.
  }
  return stored;
}

async function keep(own: Memory, link: string, preview: LinkPreview) {
  own.shown.set(link, preview);
  const stored = await storedIn(own);
  stored.set(link, { preview, at: Date.now() });
  if (own !== memory()) return; // never store links for the next user
  clearTimeout(own.saving);
  own.saving = setTimeout(() => {
    const newest = [...stored].sort(([, a], [, b]) => b.at - a.at).slice(0, MOST_KEPT);
    saveLinkPreviews(JSON.stringify(Object.fromEntries(newest))).catch(() => {});
  }, SAVE_AFTER_MS);
}
