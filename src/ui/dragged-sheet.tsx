import type { ReactNode } from 'react';
import { Pressable, type StyleProp, StyleSheet, Text, View, type ViewStyle } from 'react-native';
import Animated from 'react-native-reanimated';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { ModalWindow } from './modal-window';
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
  return (
    <DraggedLayer
      style={[styles.card, { marginBottom: Math.max(bottom, 12) }]}
      heading={
        <Text style={styles.title} accessibilityRole="header">
          {title}
        </Text>
      }
      onClosed={onClosed}
    >
      {children}
    </DraggedLayer>
  );
}

interface DraggedLayerProps {
  style: StyleProp<ViewStyle>;
  /** With the handle above it, what the sheet is pulled down by. */
  heading?: ReactNode;
  onClosed(): void;
  children: ReactNode;
}

/** The same of any size. */
export function DraggedLayer({ style, heading, onClosed, children }: DraggedLayerProps) {
  const styles = useStyles();
  const { panHandlers, sheetStyle, backdropStyle, close } = useSheetDismiss(true, onClosed);
  return (
    <ModalWindow onRequestClose={close}>
      <Animated.View style={[styles.dim, backdropStyle]} />
      <Pressable style={styles.outside} onPress={close} accessibilityLabel="Закрыть" />
      <Animated.View style={[styles.sheet, style, sheetStyle]} accessibilityViewIsModal>
        <View {...panHandlers} style={styles.heading}>
          <View style={styles.handle} />
          {heading}
        </View>
        {children}
      </Animated.View>
    </ModalWindow>
  );
}

const useStyles = makeStyles((colors) => ({
  dim: { ...StyleSheet.absoluteFill, backgroundColor: 'rgba(0,0,0,0.5)', pointerEvents: 'none' },
  outside: { flex: 1 },
  sheet: { alignSelf: 'center', backgroundColor: colors.surfaceElevated },
  card: { width: '94%', maxWidth: 440, paddingHorizontal: 20, paddingBottom: 20, borderRadius: 20 },
  heading: { alignItems: 'center', gap: 12, paddingTop: 8, paddingBottom: 12 },
  handle: { width: 40, height: 4, borderRadius: 2, backgroundColor: colors.border },
  title: { color: colors.text, fontSize: 17, lineHeight: 22, fontWeight: '700', textAlign: 'center' },
}));
