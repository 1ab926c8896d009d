import { type ByThread, sortByActivity, type ThreadLastMessage } from '@/features/groups/topics/topic-order';
import { foldForSearch } from '@/model/graphemes';
import type { BotThread } from '@/model/types/bots';

export type LastMessage = Pick<ThreadLastMessage, 'text' | 'at'>;

export interface PanelRow {
  /** Null for the messages of all threads. */
  thread: BotThread | null;
  lastMessage: LastMessage | undefined;
  /** Excerpt of the matching message, with the match in view. */
  snippet?: string;
}

/** A match that starts at or before this index is visible without cutting the text. */
const MAX_MATCH_START = 24;
/** Characters shown before a match further on. */
const CONTEXT_LENGTH = 20;

function getSnippet(text: string, query: string): string {
  const line = text.replace(/\s+/g, ' ').trim();
  const start = foldForSearch(line).indexOf(query);
  return start <= MAX_MATCH_START ? line : `…${line.slice(start - CONTEXT_LENGTH)}`;
}

/** Returns the threads with `search` in their title or a message, latest first. An empty search finds all. */
export function getPanelRows(
  threads: readonly BotThread[],
  lastMessages: ByThread<LastMessage>,
  threadTexts: ByThread<readonly string[]>,
  search: string,
): PanelRow[] {
  const query = foldForSearch(search.trim());
  const times = Object.entries(lastMessages).map(([key, { at }]) => [key, at]);
  const rows = sortByActivity(threads, Object.fromEntries(times)).flatMap((thread): PanelRow[] => {
    const lastMessage = lastMessages[thread.id];
    if (foldForSearch(thread.title).includes(query)) return [{ thread, lastMessage }];
    const matchingText = threadTexts[thread.id]?.find((text) => foldForSearch(text).includes(query));
    return matchingText ? [{ thread, lastMessage, snippet: getSnippet(matchingText, query) }] : [];
  });
  if (query) return rows;
  let newestMessage: LastMessage | undefined;
  for (const message of Object.values(lastMessages)) {
    if (!newestMessage || message.at > newestMessage.at) newestMessage = message;
  }
  return [{ thread: null, lastMessage: newestMessage }, ...rows];
}
