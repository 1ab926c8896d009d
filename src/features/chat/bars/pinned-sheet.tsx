import Feather from '@expo/vector-icons/Feather';
import { Pressable, ScrollView, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { hitArea } from '@/ui/hit-area';
import { IconButton } from '@/ui/icon-button';
import { Sheet } from '@/ui/sheet';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import type { Pin } from './use-pins';

interface PinnedSheetProps {
  visible: boolean;
  pins: Pin[];
  onSelect(messageId: string): void;
  /** Only set if the user has permission. */
  onUnpin?(messageId: string): void;
  onUnpinAll?(): void;
  onClose(): void;
}

export function PinnedSheet({ visible, pins, onSelect, onUnpin, onUnpinAll, onClose }: PinnedSheetProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const { bottom } = useSafeAreaInsets();
  return (
    <Sheet
      label="Закреплённые сообщения"
      visible={visible}
      onClosed={onClose}
      style={[styles.sheet, { paddingBottom: bottom + 12 }]}
      header={
        <View style={styles.row}>
          <Text style={styles.title} accessibilityRole="header">
            Закреплённые сообщения
          </Text>
          {onUnpinAll && pins.length > 1 ? (
            <Pressable {...hitArea(8)} accessibilityRole="button" onPress={onUnpinAll}>
              <Text style={styles.unpinAll}>Открепить все</Text>
            </Pressable>
          ) : null}
        </View>
      }
    >
      <ScrollView>
        {pins.map(({ messageId, preview }) => (
          <View key={messageId} style={styles.row}>
            <Pressable accessibilityRole="button" style={styles.pin} onPress={() => onSelect(messageId)}>
              <Feather name="bookmark" size={18} color={colors.accent} />
              <Text style={styles.preview} numberOfLines={2}>
                {preview}
              </Text>
            </Pressable>
            {onUnpin ? (
              <IconButton
                icon="x"
                color={colors.textSecondary}
                hitSlop={8}
                label="Открепить"
                onPress={() => onUnpin(messageId)}
              />
            ) : null}
          </View>
        ))}
      </ScrollView>
    </Sheet>
  );
}

const useStyles = makeStyles((colors) => ({
  sheet: { maxWidth: 480, maxHeight: '70%', paddingTop: 8, backgroundColor: colors.surface },
  row: { flexDirection: 'row', alignItems: 'center', gap: 12, paddingHorizontal: 20 },
  title: { flex: 1, paddingVertical: 12, color: colors.text, fontSize: 17, fontWeight: '600' },
  unpinAll: { color: colors.danger, fontSize: 14, fontWeight: '600' },
  pin: { flex: 1, flexDirection: 'row', alignItems: 'center', gap: 12, paddingVertical: 12 },
  preview: { flex: 1, color: colors.text, fontSize: 15, lineHeight: 20 },
}));
