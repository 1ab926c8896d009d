import type { ReactNode } from 'react';
import { Pressable, Text, useWindowDimensions, View } from 'react-native';
import { SheetModal } from './bottom-sheet';
import { IconButton } from './icon-button';
import { makeStyles } from './theme/make-styles';
import { useTheme } from './theme/use-theme';

interface PickerSheetProps {
  visible: boolean;
  title: string;
  onClose(): void;
  children: ReactNode;
}

/** A tall sheet with a list from which something is picked. */
export function PickerSheet({ visible, title, onClose, children }: PickerSheetProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const { height } = useWindowDimensions();
  return (
    <SheetModal visible={visible} onRequestClose={onClose}>
      <Pressable
        style={styles.outside}
        accessibilityRole="button"
        accessibilityLabel="Закрыть"
        tabIndex={-1}
        onPress={onClose}
      />
      <View
        style={[styles.sheet, { minHeight: height * 0.6, maxHeight: height * 0.85 }]}
        accessibilityViewIsModal
      >
        <View style={styles.header}>
          <Text style={styles.title} accessibilityRole="header" numberOfLines={1}>
            {title}
          </Text>
          <IconButton
            icon="x"
            size={22}
            color={colors.textSecondary}
            room={10}
            label="Закрыть"
            onPress={onClose}
          />
        </View>
        {children}
      </View>
    </SheetModal>
  );
}

const useStyles = makeStyles((colors) => ({
  outside: { flex: 1, outlineWidth: 0 },
  sheet: {
    width: '100%',
    maxWidth: 640,
    alignSelf: 'center',
    paddingTop: 8,
    borderTopLeftRadius: 20,
    borderTopRightRadius: 20,
    backgroundColor: colors.surface,
  },
  header: { flexDirection: 'row', alignItems: 'center', gap: 12, paddingHorizontal: 20, paddingVertical: 8 },
  title: { flex: 1, color: colors.text, fontSize: 17, fontWeight: '600' },
}));
