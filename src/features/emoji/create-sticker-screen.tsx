import Feather from '@expo/vector-icons/Feather';
import { Image } from 'expo-image';
import { Pressable, ScrollView, Text, useWindowDimensions, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { BottomNavScrim } from '@/ui/bottom-sheet';
import { Button } from '@/ui/button';
import { DetailPopupFrame } from '@/ui/detail-popup-frame';
import { KeyboardAvoidingArea } from '@/ui/keyboard-avoiding-area';
import { pressFade } from '@/ui/press-fill';
import { PhoneScreenHeader } from '@/ui/screen-header';
import { SectionHeading } from '@/ui/section-heading';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { BOTTOM_BAR_INSET, BottomBar } from './packs/bottom-bar';
import { StickerEmojiPicker } from './packs/sticker-emoji-picker';
import { StickerPackPicker } from './packs/sticker-pack-picker';
import { useNewSticker } from './packs/use-new-sticker';

const MAX_PREVIEW_SIZE = 280;
const PREVIEW_MARGIN = 48;

/** Creates a sticker from a photo. */
export function CreateStickerScreen() {
  const styles = useStyles();
  const { bottom } = useSafeAreaInsets();
  const sticker = useNewSticker();
  return (
    <DetailPopupFrame label="Новый стикер">
      <KeyboardAvoidingArea style={styles.screen}>
        <View style={styles.content}>
          <PhoneScreenHeader title="Новый стикер" />
          <ScrollView
            contentContainerStyle={[styles.column, { paddingBottom: bottom + BOTTOM_BAR_INSET }]}
            keyboardShouldPersistTaps="handled"
          >
            <Text style={styles.hint}>Выберите эмодзи, которые соответствуют стикеру</Text>
            <View style={styles.inset}>
              <StickerEmojiPicker selected={sticker.emojis} onToggle={sticker.toggleEmoji} />
            </View>
            <Preview image={sticker.image} onPress={() => void sticker.pickStickerPhoto()} />
            <SectionHeading text="Добавить в набор" />
            <View style={styles.inset}>
              <StickerPackPicker
                target={sticker.target}
                onChoose={sticker.setTarget}
                title={sticker.packTitle}
                onChangeTitle={sticker.setPackTitle}
              />
            </View>
          </ScrollView>
          <BottomBar>
            <Button
              label="Сохранить стикер"
              disabled={!sticker.image || sticker.isSaving}
              busy={sticker.isSaving}
              onPress={sticker.save}
            />
          </BottomBar>
          <BottomNavScrim />
        </View>
      </KeyboardAvoidingArea>
    </DetailPopupFrame>
  );
}

function Preview({ image, onPress }: { image: string | null; onPress(): void }) {
  const styles = useStyles();
  const { colors } = useTheme();
  const previewSize = Math.min(useWindowDimensions().width - 2 * PREVIEW_MARGIN, MAX_PREVIEW_SIZE);
  return (
    <Pressable style={pressFade(styles.preview)} onPress={onPress} accessibilityRole="button">
      <View style={[styles.square, { width: previewSize, height: previewSize }]}>
        {image ? (
          // The square that will be sent. In a browser, where the user cannot crop, it is the centre.
          <Image source={image} style={styles.image} contentFit="cover" />
        ) : (
          <Feather name="image" size={40} color={colors.textSecondary} />
        )}
      </View>
      <Text style={styles.pickOther}>Выбрать другое фото</Text>
    </Pressable>
  );
}

const useStyles = makeStyles((colors) => ({
  screen: { flex: 1, backgroundColor: colors.background },
  content: { flex: 1 },
  column: { paddingTop: 16 },
  inset: { paddingHorizontal: 16 },
  hint: { marginBottom: 8, color: colors.textSecondary, fontSize: 14, lineHeight: 20, textAlign: 'center' },
  preview: { alignSelf: 'center', alignItems: 'center', gap: 10, marginTop: 20 },
  square: {
    alignItems: 'center',
    justifyContent: 'center',
    overflow: 'hidden',
    borderRadius: 16,
    backgroundColor: colors.fillSubtle,
  },
  image: { width: '100%', height: '100%' },
  pickOther: { color: colors.accent, fontSize: 15, lineHeight: 20, fontWeight: '500' },
}));
