import { reloadPage } from '@/platform/app-state';
import { readPageNote, writePageNote } from '@/platform/page-notes';

/** A page is gone by then, unless somebody has stopped it, or told the browser that he stays. */
const GOES_MS = 30_000;

/**
 * A new page brings a new engine. Only once for each trouble, or the app would reload for ever. Returns
 * only when there is no page to reload, it was tried before, or the page stays.
 */
export async function reloadOnce(trouble: string): Promise<void> {
  if (readPageNote(trouble) || !writePageNote(trouble, '1')) return;
  if (reloadPage()) await new Promise((resolve) => setTimeout(resolve, GOES_MS));
}
