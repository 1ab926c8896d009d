import { ALL_EMOJIS, type TaggedEmoji } from './emoji-table';

const SUGGESTIONS = 24;

/** Every entry with the text anywhere in its words; an emoji of two categories comes twice. */
export function searchEmojis(query: string): TaggedEmoji[] {
  const wanted = query.trim().toLowerCase();
  if (!wanted) return [];
  return ALL_EMOJIS.filter(({ tags }) => tags.some((tag) => tag.includes(wanted)));
}

/** Emoji for the word being typed: each once, when one of its words begins so. */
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
