import { ALL_EMOJIS, type TaggedEmoji } from './emoji-table';

const MAX_SUGGESTIONS = 24;

/** Returns every entry with the text anywhere in its keywords. An emoji in two categories appears twice. */
export function searchEmojis(query: string): TaggedEmoji[] {
  const normalizedQuery = query.trim().toLowerCase();
  if (!normalizedQuery) return [];
  return ALL_EMOJIS.filter(({ tags }) => tags.some((tag) => tag.includes(normalizedQuery)));
}

/** Suggests emoji with a keyword that starts with the word being typed, without duplicates. */
export function suggestEmojisForWord(word: string, limit = MAX_SUGGESTIONS): TaggedEmoji[] {
  const prefix = word.trim().toLowerCase();
  if (!prefix) return [];
  const hasWordWithPrefix = (tag: string) => tag.split(' ').some((part) => part.startsWith(prefix));
  const found = new Map<string, TaggedEmoji>();
  for (const entry of ALL_EMOJIS) {
    if (found.size >= limit) break;
    if (!found.has(entry.emoji) && entry.tags.some(hasWordWithPrefix)) found.set(entry.emoji, entry);
  }
  return [...found.values()];
}
