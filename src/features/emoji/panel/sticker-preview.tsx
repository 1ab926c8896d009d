import Feather from '@expo/vector-icons/Feather';
import { Pressable, Text, useWindowDimensions } from 'react-native';
import type { StickerLink } from '@/model/contents/sticker';
import { ModalWindow } from '@/ui/modal-window';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { StickerImage } from '../stickers/sticker-image';

interface StickerPreviewProps {
  sticker: StickerLink | null;
  onClose(): void;
  onSend(sticker: StickerLink): void;
}

/** Enlarged sticker, shown before it is sent. */
export function StickerPreview({ sticker, onClose, onSend }: StickerPreviewProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const { width } = useWindowDimensions();
  const stickerSize = Math.min(0.7 * width, 320);
  return (
    <ModalWindow label="Стикер" animationType="fade" visible={sticker !== null} onRequestClose={onClose}>
      <Pressable accessible={false} tabIndex={-1} style={styles.backdrop} onPress={onClose}>
        {sticker?.emojis ? <Text style={styles.emojis}>{sticker.emojis}</Text> : null}
        {sticker ? (
          <StickerImage
            uri={sticker.url}
            mime={sticker.mime}
            style={{ width: stickerSize, height: stickerSize }}
            autoPlay
          />
        ) : null}
        <Pressable
          accessibilityRole="button"
          style={({ pressed }) => [styles.item, pressed && styles.pressed]}
          onPress={() => {
            onClose();
            if (sticker) onSend(sticker);
          }}
        >
          <Feather name="send" size={18} color={colors.text} />
          <Text style={styles.label}>Отправить стикер</Text>
        </Pressable>
      </Pressable>
    </ModalWindow>
  );
}

const useStyles = makeStyles((colors) => ({
  backdrop: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    gap: 16,
    backgroundColor: 'rgba(0,0,0,0.75)',
  },
  emojis: { fontSize: 30 },
  item: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    minWidth: 240,
    padding: 14,
    borderRadius: 14,
    backgroundColor: colors.surfaceElevated,
  },
  pressed: { opacity: 0.7 },
  label: { color: colors.text, fontSize: 15 },
}));
