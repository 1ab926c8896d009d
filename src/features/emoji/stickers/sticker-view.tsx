import { useState } from 'react';
import { Pressable, StyleSheet, Text, View } from 'react-native';
import type { StickerLink } from '@/model/contents/sticker';
import { StickerImage } from './sticker-image';
import { stickerBox } from './sticker-size';

/** Without it, some emoji are rendered as a black symbol. */
const EMOJI_PRESENTATION = '\uFE0F';

/** A sticker sent as a message. */
export function StickerView({ sticker }: { sticker: StickerLink }) {
  const [attempt, setAttempt] = useState(0);
  const [hasFailed, setFailed] = useState(false);
  const [emoji = '🙂'] = sticker.emojis ?? '';
  return (
    <View style={stickerBox(sticker)}>
      <StickerImage
        key={attempt}
        uri={sticker.url}
        mime={sticker.mime}
        style={StyleSheet.absoluteFill}
        accessibilityLabel={sticker.emojis ? `Стикер ${sticker.emojis}` : 'Стикер'}
        onLoad={() => setFailed(false)}
        onError={() => setFailed(true)}
      />
      {hasFailed ? (
        <Pressable
          accessibilityRole="button"
          accessibilityLabel="Загрузить стикер ещё раз"
          style={styles.failure}
          onPress={() => {
            setFailed(false);
            setAttempt(attempt + 1);
          }}
        >
          <Text style={styles.emoji}>{`${emoji}${EMOJI_PRESENTATION}`}</Text>
        </Pressable>
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({
  failure: {
    ...StyleSheet.absoluteFill,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 16,
    backgroundColor: 'rgba(0,0,0,0.25)',
  },
  emoji: { fontSize: 48 },
});
