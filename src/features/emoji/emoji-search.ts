import { ALL_EMOJIS, type TaggedEmoji } from './emoji-table';

const SUGGESTIONS = 24;

/** Returns every entry with the text anywhere in its keywords. An emoji in two categories appears twice. */
export function searchEmojis(query: string): TaggedEmoji[] {
  const wanted = query.trim().toLowerCase();
  if (!wanted) return [];
  return ALL_EMOJIS.filter(({ tags }) => tags.some((tag) => tag.includes(wanted)));
}

/** Suggests emoji with a keyword that starts with the word being typed, without duplicates. */
export function suggestEmojisForWord(word: string, limit = SUGGESTIONS): TaggedEmoji[] {
  const wanted = word.trim().toLowerCase();
  if (!wanted) return [];
  const found = new Map<string, TaggedEmoji>();
  for (const entry of ALL_EMOJIS) {
    if (found.size >= limit) break;
    const begins = () => entry.tags.some((tag) => tag.split(' ').some((part) => part.startsWith(wanted)));
    if (!found.has(entry.emoji) && begins()) found.set(entry.emoji, entry);
  }
  return [...found.values()];
}
