import { type ReactNode, useState } from 'react';
import {
  ScrollView,
  type StyleProp,
  StyleSheet,
  Text,
  useWindowDimensions,
  View,
  type ViewStyle,
} from 'react-native';
import { GestureHandlerRootView } from 'react-native-gesture-handler';
import Animated from 'react-native-reanimated';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { Backdrop } from './backdrop';
import { IconButton } from './icon-button';
import { KeyboardAvoidingArea } from './keyboard-avoiding-area';
import { ModalWindow } from './modal-window';
import { useSheetDismiss } from './sheet-dismiss';
import { makeStyles } from './theme/make-styles';
import { useTheme } from './theme/use-theme';

export interface SheetProps {
  /** The heading, also read by screen readers. */
  title?: string;
  /** Read by screen readers if the content has its own heading. */
  label?: string;
  /** `content`: as high as its content. `tall`: for a list to choose from. */
  size?: 'content' | 'tall';
  /** A card with space between it and the edges of the window. */
  isFloating?: boolean;
  /** Replaces the handle and the title. The sheet is dragged by it. */
  header?: ReactNode;
  /** Slides the sheet in and out. Without it, render the sheet only while it is open. */
  visible?: boolean;
  /**
   * Called once the user has dragged the sheet down, tapped outside or gone back, and it has slid out. Its
   * owner then treats it as closed.
   */
  onClosed(): void;
  /** Called before that; returning false keeps it open. */
  canClose?(): boolean;
  style?: StyleProp<ViewStyle>;
  children: ReactNode;
}

/**
 * Slides up from the bottom edge, and stays above a phone's keyboard. Its content is mounted again each time
 * it opens.
 */
export function Sheet(props: SheetProps) {
  const { title, label = title, size = 'content', isFloating, visible = true, style, children } = props;
  const styles = useStyles();
  const { height } = useWindowDimensions();
  const { bottom } = useSafeAreaInsets();
  const [state, setState] = useState({ visible, isMounted: visible });
  if (visible !== state.visible) setState({ visible, isMounted: visible || state.isMounted });
  const { panHandlers, sheetStyle, backdropStyle, close } = useSheetDismiss(visible, props.onClosed, {
    canClose: props.canClose,
    // A closed sheet must not slide out: it would finish late and remove one that has opened meanwhile.
    onHidden: state.isMounted ? () => setState((current) => ({ ...current, isMounted: false })) : undefined,
  });
  if (!state.isMounted) return null;
  return (
    <ModalWindow label={label ?? null} onRequestClose={close}>
      <GestureHandlerRootView style={styles.window}>
        <Animated.View style={[styles.dim, backdropStyle]} />
        {/* A phone's keyboard covers a modal window instead of shrinking it. */}
        <KeyboardAvoidingArea style={[styles.window, styles.container]}>
          <Backdrop style={styles.outside} onPress={close} />
          <Animated.View
            style={[
              styles.sheet,
              size === 'tall' && [styles.tall, { height: height * 0.6 }],
              isFloating && [styles.card, { marginBottom: Math.max(bottom, 12) }],
              style,
              sheetStyle,
            ]}
          >
            <View {...panHandlers}>
              {props.header !== undefined ? (
                props.header
              ) : size === 'tall' ? (
                <ListHeader title={title} onClose={close} />
              ) : (
                <Handle title={title} />
              )}
            </View>
            {children}
          </Animated.View>
        </KeyboardAvoidingArea>
      </GestureHandlerRootView>
    </ModalWindow>
  );
}

function Handle({ title }: { title?: string }) {
  const styles = useStyles();
  return (
    <>
      <View style={styles.handle} />
      {title ? (
        <Text style={styles.title} accessibilityRole="header">
          {title}
        </Text>
      ) : null}
    </>
  );
}

function ListHeader({ title, onClose }: { title?: string; onClose(): void }) {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <View style={styles.listHead}>
      <Text style={styles.listTitle} accessibilityRole="header" numberOfLines={1}>
        {title}
      </Text>
      <IconButton
        icon="x"
        size={22}
        color={colors.textSecondary}
        hitSlop={10}
        label="Закрыть"
        onPress={onClose}
      />
    </View>
  );
}

/** A form in a sheet. Scrolls if the window is too low. */
export function SheetForm({ style, children }: { style?: StyleProp<ViewStyle>; children: ReactNode }) {
  const { bottom } = useSafeAreaInsets();
  return (
    <ScrollView
      keyboardShouldPersistTaps="handled"
      contentContainerStyle={[{ padding: 16, paddingBottom: Math.max(bottom, 16) }, style]}
    >
      {children}
    </ScrollView>
  );
}

const useStyles = makeStyles((colors) => ({
  window: { flex: 1 },
  dim: { ...StyleSheet.absoluteFill, backgroundColor: 'rgba(0,0,0,0.5)', pointerEvents: 'none' },
  // If the window is too low, the end of a sheet with its buttons stays in view.
  container: { justifyContent: 'flex-end' },
  outside: { flex: 1 },
  sheet: {
    flexShrink: 1,
    width: '100%',
    maxWidth: 520,
    alignSelf: 'center',
    borderTopLeftRadius: 20,
    borderTopRightRadius: 20,
    backgroundColor: colors.surfaceElevated,
  },
  tall: { maxWidth: 640, backgroundColor: colors.surface },
  card: {
    flexShrink: 0,
    width: '94%',
    maxWidth: 440,
    paddingHorizontal: 20,
    paddingBottom: 20,
    borderRadius: 20,
  },
  handle: {
    width: 40,
    height: 4,
    alignSelf: 'center',
    marginTop: 8,
    borderRadius: 2,
    backgroundColor: colors.border,
  },
  title: {
    paddingVertical: 12,
    color: colors.text,
    fontSize: 17,
    lineHeight: 22,
    fontWeight: '700',
    textAlign: 'center',
  },
  listHead: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    paddingHorizontal: 20,
    paddingTop: 16,
    paddingBottom: 8,
  },
  listTitle: { flex: 1, color: colors.text, fontSize: 17, fontWeight: '600' },
}));
