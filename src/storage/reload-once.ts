import { reloadPage } from '@/platform/app-state';
import { readPageNote, writePageNote } from '@/platform/page-notes';

/**
 * A new page brings a new engine. Only once for each trouble, or the app would reload for ever. Comes
 * back only when there is no page to reload or it was tried before.
 */
export async function reloadOnce(trouble: string): Promise<void> {
  if (readPageNote(trouble) || !writePageNote(trouble, '1')) return;
  if (reloadPage()) await new Promise(() => {});
}
