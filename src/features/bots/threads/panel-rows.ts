import { type ByThread, byActivity, type ThreadLastMessage } from '@/features/groups/topics/topic-order';
import { foldForSearch } from '@/model/letters';
import type { BotThread } from '@/model/types/bots';

export type LastMessage = Pick<ThreadLastMessage, 'text' | 'at'>;

export interface PanelRow {
  /** Null: the messages of all. */
  thread: BotThread | null;
  last: LastMessage | undefined;
  /** The message that was found, as much of it as shows why. */
  snippet?: string;
}

/** So early in a message the word is in view. */
const LATEST_START = 24;
const KEPT_BEFORE = 20;

function snippetOf(text: string, query: string): string {
  const line = text.replace(/\s+/g, ' ').trim();
  const start = foldForSearch(line).indexOf(query);
  return start <= LATEST_START ? line : `…${line.slice(start - KEPT_BEFORE)}`;
}

/** The threads with the words in their title or in a message, the liveliest first; without words, all. */
export function panelRows(
  threads: readonly BotThread[],
  lastMessages: ByThread<LastMessage>,
  threadTexts: ByThread<readonly string[]>,
  search: string,
): PanelRow[] {
  const query = foldForSearch(search.trim());
  const times = Object.entries(lastMessages).map(([key, { at }]) => [key, at]);
  const rows = byActivity(threads, Object.fromEntries(times)).flatMap((thread): PanelRow[] => {
    const last = lastMessages[thread.id];
    if (foldForSearch(thread.title).includes(query)) return [{ thread, last }];
    const found = threadTexts[thread.id]?.find((text) => foldForSearch(text).includes(query));
    return found ? [{ thread, last, snippet: snippetOf(found, query) }] : [];
  });
  if (query) return rows;
  const newest = Object.values(lastMessages).reduce<LastMessage | undefined>(
    (best, last) => (best && best.at >= last.at ? best : last),
    undefined,
  );
  return [{ thread: null, last: newest }, ...rows];
}
