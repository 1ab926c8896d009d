import { Image } from 'expo-image';
import { memo } from 'react';
import { Pressable, StyleSheet, Text, View } from 'react-native';
import { hitArea } from '@/ui/hit-area';
import { LOCAL_NOTO_EMOJI } from '../noto-images';
import { CELL_SIZE } from './emoji-entries';
import type { EmojiRowProps } from './emoji-row-props';

export const EmojiRow = memo(function EmojiRow({ emojis, onSelect, sidePad, cellSize }: EmojiRowProps) {
  return (
    <View style={[styles.row, { paddingHorizontal: sidePad }]}>
      {emojis.map((emoji) => (
        <Pressable
          key={emoji}
          {...hitArea(2)}
          accessibilityRole="button"
          accessibilityLabel={emoji}
          style={[styles.cell, { width: cellSize }]}
          onPress={() => onSelect(emoji)}
        >
          {LOCAL_NOTO_EMOJI[emoji] ? (
            <Image
              source={LOCAL_NOTO_EMOJI[emoji]}
              recyclingKey={emoji}
              style={styles.image}
              contentFit="contain"
              accessible={false}
            />
          ) : (
            <Text style={styles.text}>{emoji}</Text>
          )}
        </Pressable>
      ))}
    </View>
  );
});

const styles = StyleSheet.create({
  row: { flexDirection: 'row' },
  cell: { height: CELL_SIZE, alignItems: 'center', justifyContent: 'center' },
  image: { width: 32, height: 32 },
  text: { fontSize: 28, lineHeight: 34, textAlign: 'center', includeFontPadding: false },
});
