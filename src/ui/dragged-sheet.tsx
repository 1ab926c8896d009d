import type { ReactNode } from 'react';
import { Modal, Pressable, StyleSheet, Text, View } from 'react-native';
import Animated from 'react-native-reanimated';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useSheetDismiss } from './sheet-dismiss';
import { makeStyles } from './theme/make-styles';

interface DraggedSheetProps {
  title: string;
  /** The sheet has slid out. Its owner stops drawing it. */
  onClosed(): void;
  children: ReactNode;
}

/** A card at the bottom edge that is pulled down, tapped away or left by the way back. Draw it while it is open. */
export function DraggedSheet({ title, onClosed, children }: DraggedSheetProps) {
  const styles = useStyles();
  const { bottom } = useSafeAreaInsets();
  const { panHandlers, sheetStyle, backdropStyle, close } = useSheetDismiss(true, onClosed);
  return (
    <Modal
      transparent
      statusBarTranslucent
      navigationBarTranslucent
      animationType="none"
      onRequestClose={close}
    >
      <Animated.View style={[styles.dim, backdropStyle]} />
      <Pressable style={styles.outside} onPress={close} accessibilityLabel="Закрыть" />
      <Animated.View
        style={[styles.sheet, { marginBottom: Math.max(bottom, 12) }, sheetStyle]}
        accessibilityViewIsModal
      >
        <View {...panHandlers} style={styles.heading}>
          <View style={styles.handle} />
          <Text style={styles.title} accessibilityRole="header">
            {title}
          </Text>
        </View>
        {children}
      </Animated.View>
    </Modal>
  );
}

const useStyles = makeStyles((colors) => ({
  dim: { ...StyleSheet.absoluteFill, backgroundColor: 'rgba(0,0,0,0.5)', pointerEvents: 'none' },
  outside: { flex: 1 },
  sheet: {
    alignSelf: 'center',
    width: '94%',
    maxWidth: 440,
    paddingHorizontal: 20,
    paddingBottom: 20,
    borderRadius: 20,
    backgroundColor: colors.surfaceElevated,
  },
  heading: { alignItems: 'center', gap: 12, paddingTop: 8, paddingBottom: 12 },
  handle: { width: 36, height: 4, borderRadius: 2, backgroundColor: colors.border },
  title: { color: colors.text, fontSize: 17, lineHeight: 22, fontWeight: '700', textAlign: 'center' },
}));
