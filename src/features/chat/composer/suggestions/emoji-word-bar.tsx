import { useEffect, useState } from 'react';
import { Pressable, ScrollView, Text } from 'react-native';
import { keepFocusOnPress } from '@/ui/keep-focus';
import { makeStyles } from '@/ui/theme/make-styles';
import type { ComposerDocument } from '../composer-document';
import { typedWord } from './typed';

const WORD_PAUSE_MS = 1200;
const NONE: string[] = [];

/** Emoji for the one word that is being written, once the writer pauses. */
export function useWordEmojis(message: ComposerDocument): string[] {
  const [emojis, setEmojis] = useState(NONE);
  useEffect(() => {
    let word = typedWord(message); // a draft was not typed now
    let timer: ReturnType<typeof setTimeout> | undefined;
    const suggest = async (wanted: string) => {
      // They come with a table of all emoji.
      const search = await import('@/features/emoji/emoji-search').catch(() => null);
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

interface EmojiWordBarProps {
  emojis: string[];
  onChoose(emoji: string): void;
}

export function EmojiWordBar({ emojis, onChoose }: EmojiWordBarProps) {
  const styles = useStyles();
  return (
    <ScrollView
      {...keepFocusOnPress}
      horizontal
      showsHorizontalScrollIndicator={false}
      keyboardShouldPersistTaps="always"
      style={styles.bar}
      contentContainerStyle={styles.emojis}
    >
      {emojis.map((emoji) => (
        <Pressable
          key={emoji}
          accessibilityRole="button"
          accessibilityLabel={`Отправить ${emoji}`}
          style={({ pressed }) => [styles.place, pressed && styles.pressed]}
          onPress={() => onChoose(emoji)}
        >
          <Text style={styles.emoji} allowFontScaling={false}>
            {emoji}
          </Text>
        </Pressable>
      ))}
    </ScrollView>
  );
}

const useStyles = makeStyles((colors) => ({
  bar: {
    flexGrow: 0,
    alignSelf: 'flex-start',
    maxWidth: '78%',
    height: 52,
    borderRadius: 26,
    borderWidth: 1,
    borderColor: colors.border,
    backgroundColor: colors.surfaceElevated,
  },
  emojis: { alignItems: 'center', paddingHorizontal: 8 },
  place: { width: 42, height: 42, alignItems: 'center', justifyContent: 'center', borderRadius: 21 },
  pressed: { backgroundColor: colors.fillSubtle },
  emoji: { fontSize: 26, lineHeight: 34 },
}));
