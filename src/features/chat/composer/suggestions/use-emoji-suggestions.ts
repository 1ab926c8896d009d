import { useEffect, useState } from 'react';
import { preloadScripts } from '@/platform/outdated-build';
import { useEscapeKey } from '@/ui/back-press';
import { isMouseDevice } from '@/ui/pointer';
import type { ComposerDocument } from '../composer-document';
import { getTypedWord } from './typed-text';

const DEBOUNCE_MS = 1200;
const NONE: string[] = [];

/** Suggests emoji for the word being typed at the start of the message, once the user pauses. */
export function useEmojiSuggestions(message: ComposerDocument): string[] {
  const [emojis, setEmojis] = useState(NONE);
  useEffect(() => {
    let word = getTypedWord(message); // a draft does not count as typing
    let timer: ReturnType<typeof setTimeout> | undefined;
    const suggest = async (requestedWord: string) => {
      // Loaded lazily: it contains a table of all emoji.
      const search = await preloadScripts(() => import('@/features/emoji/emoji-search')).catch(() => null);
      if (search && word === requestedWord) {
        setEmojis(search.suggestEmojisForWord(requestedWord).map(({ emoji }) => emoji));
      }
    };
    const unsubscribe = message.subscribe(() => {
      const current = getTypedWord(message);
      if (current === word) return;
      word = current;
      clearTimeout(timer);
      if (current) timer = setTimeout(suggest, DEBOUNCE_MS, current);
      else setEmojis(NONE);
    });
    return () => {
      unsubscribe();
      clearTimeout(timer);
      word = null;
    };
  }, [message]);
  useEscapeKey(emojis.length > 0 && isMouseDevice(), () => setEmojis(NONE), /* keepsLayout */ false);
  return emojis;
}
