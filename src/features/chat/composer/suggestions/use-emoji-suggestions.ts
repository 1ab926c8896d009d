import { useEffect, useState } from 'react';
import { preloadScripts } from '@/platform/outdated-build';
import type { ComposerDocument } from '../composer-document';
import { typedWord } from './typed-text';

const WORD_PAUSE_MS = 1200;
const NONE: string[] = [];

/** Suggests emoji for the word being typed at the start of the message, once the user pauses. */
export function useEmojiSuggestions(message: ComposerDocument): string[] {
  const [emojis, setEmojis] = useState(NONE);
  useEffect(() => {
    let word = typedWord(message); // a draft does not count as typing
    let timer: ReturnType<typeof setTimeout> | undefined;
    const suggest = async (wanted: string) => {
      // Loaded lazily: it contains a table of all emoji.
      const search = await preloadScripts(() => import('@/features/emoji/emoji-search')).catch(() => null);
      if (search && word === wanted) {
        setEmojis(search.suggestEmojisForWord(wanted).map(({ emoji }) => emoji));
      }
    };
    const unsubscribe = message.subscribe(() => {
      const now = typedWord(message);
      if (now === word) return;
      word = now;
      clearTimeout(timer);
      if (now) timer = setTimeout(suggest, WORD_PAUSE_MS, now);
      else setEmojis(NONE);
    });
    return () => {
      unsubscribe();
      clearTimeout(timer);
      word = null;
    };
  }, [message]);
  return emojis;
}
