import { Image } from 'expo-image';
import { FlatList, Pressable, StyleSheet, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { LOCAL_NOTO_EMOJI } from '@/features/emoji/noto-images';
import { hitArea } from '@/ui/hit-area';
import { pressFade } from '@/ui/press-fill';
import { getPanelHeight } from './card-frame';
import { MAX_EMOJIS } from './qr-style';
import { findQrTheme, QR_THEMES } from './qr-themes';

export type QrPanelKind = 'colors' | 'emoji';

interface QrPanelProps {
  kind: QrPanelKind;
  qrStyle: {
    themeKey: string;
    emojis: readonly string[];
    setTheme(key: string): void;
    toggleEmoji(emoji: string): void;
  };
  windowHeight: number;
  onDone(): void;
}

export function QrPanel({ kind, qrStyle, windowHeight, onDone }: QrPanelProps) {
  const { bottom } = useSafeAreaInsets();
  return (
    <View style={styles.sheet}>
      <View style={[styles.panel, { height: getPanelHeight(windowHeight), paddingBottom: bottom + 8 }]}>
        <View style={styles.header}>
          <Text style={styles.title} accessibilityRole="header">
            {kind === 'colors' ? 'Цвет' : `Эмодзи на фоне · до ${MAX_EMOJIS}`}
          </Text>
          <Pressable {...hitArea(10)} style={pressFade(null)} accessibilityRole="button" onPress={onDone}>
            <Text style={styles.done}>Готово</Text>
          </Pressable>
        </View>
        {kind === 'colors' ? (
          <ColorGrid selected={qrStyle.themeKey} onSelect={qrStyle.setTheme} />
        ) : (
          <>
            <EmojiGrid selected={qrStyle.emojis} onToggle={qrStyle.toggleEmoji} />
            <View style={styles.selectedEmojis}>
              {qrStyle.emojis.length === 0 ? (
                <Text style={styles.hint}>Без эмодзи — только цвет</Text>
              ) : (
                qrStyle.emojis.map((emoji) => (
                  <Pressable
                    key={emoji}
                    style={pressFade(null)}
                    accessibilityRole="button"
                    accessibilityLabel={`Убрать ${emoji}`}
                    onPress={() => qrStyle.toggleEmoji(emoji)}
                  >
                    <Image source={LOCAL_NOTO_EMOJI[emoji]} style={styles.selectedEmoji} />
                  </Pressable>
                ))
              )}
            </View>
          </>
        )}
      </View>
    </View>
  );
}

function ColorGrid({ selected, onSelect }: { selected: string; onSelect(key: string): void }) {
  const { key: selectedKey } = findQrTheme(selected);
  return (
    <FlatList
      data={QR_THEMES}
      numColumns={6}
      keyExtractor={({ key }) => key}
      renderItem={({ item: { key, swatch } }) => (
        <Pressable
          style={pressFade(styles.colorCell)}
          accessibilityRole="radio"
          accessibilityLabel={`Цвет ${key}`}
          aria-checked={key === selectedKey}
          onPress={() => onSelect(key)}
        >
          <View
            style={[styles.swatch, { backgroundColor: swatch }, key === selectedKey && styles.selectedSwatch]}
          />
        </Pressable>
      )}
    />
  );
}

const EMOJIS = Object.keys(LOCAL_NOTO_EMOJI);

function EmojiGrid({ selected, onToggle }: { selected: readonly string[]; onToggle(emoji: string): void }) {
  return (
    <FlatList
      data={EMOJIS}
      extraData={selected}
      numColumns={8}
      keyExtractor={(emoji) => emoji}
      renderItem={({ item }) => {
        const position = selected.indexOf(item) + 1;
        return (
          <Pressable
            style={pressFade([styles.emojiCell, position > 0 && styles.selectedCell])}
            accessibilityRole="checkbox"
            accessibilityLabel={item}
            aria-checked={position > 0}
            onPress={() => onToggle(item)}
          >
            <Image source={LOCAL_NOTO_EMOJI[item]} style={styles.emoji} />
            {position > 0 ? (
              <View style={styles.position}>
                <Text style={styles.positionText}>{position}</Text>
              </View>
            ) : null}
          </Pressable>
        );
      }}
    />
  );
}

const styles = StyleSheet.create({
  sheet: {
    position: 'absolute',
    left: 10,
    right: 10,
    bottom: 10,
    alignItems: 'center',
    pointerEvents: 'box-none',
  },
  panel: {
    width: '100%',
    maxWidth: 560,
    paddingHorizontal: 14,
    paddingTop: 14,
    borderRadius: 24,
    backgroundColor: 'rgba(20,22,28,0.82)',
  },
  header: { flexDirection: 'row', justifyContent: 'space-between', paddingHorizontal: 4, paddingBottom: 10 },
  title: { color: '#FFFFFF', fontSize: 16, fontWeight: '600' },
  done: { color: '#FFFFFF', fontSize: 16, fontWeight: '600' },
  colorCell: { flex: 1, alignItems: 'center', paddingVertical: 6 },
  swatch: { width: 40, height: 40, borderRadius: 20 },
  selectedSwatch: { borderWidth: 3, borderColor: '#FFFFFF' },
  emojiCell: { flex: 1, alignItems: 'center', paddingVertical: 6, borderRadius: 10 },
  selectedCell: { backgroundColor: 'rgba(255,255,255,0.16)' },
  emoji: { width: 28, height: 28 },
  position: {
    position: 'absolute',
    top: 2,
    right: 2,
    width: 16,
    height: 16,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 8,
    backgroundColor: '#FFFFFF',
  },
  positionText: { color: '#14161C', fontSize: 11, lineHeight: 14, fontWeight: '700' },
  selectedEmojis: {
    flexDirection: 'row',
    justifyContent: 'center',
    alignItems: 'center',
    gap: 12,
    minHeight: 44,
  },
  selectedEmoji: { width: 30, height: 30 },
  hint: { color: 'rgba(255,255,255,0.7)', fontSize: 14 },
});
