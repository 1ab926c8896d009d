import { useIsFocused } from 'expo-router';
import { type ComponentRef, type ReactNode, useRef } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { BackButton, useGoBack } from './back-button';
import { useEscapeKey, useLayerFocus } from './back-press';
import { Backdrop } from './backdrop';
import { makeStyles } from './theme/make-styles';
import { useDetailPopupLayout } from './wide-layout';

export const DETAIL_POPUP_MAX_WIDTH = 460;
const MAX_HEIGHT = 720;
const EDGE = 24;

export type DetailPopupFrameProps = { headerRight?: ReactNode; children: ReactNode } & (
  | { title: string; label?: undefined }
  /** A card without a header. Screen readers announce it by its label. */
  | { title?: undefined; label: string }
);

/** Displays a detail screen as a card over the current screen if there is room, else as a whole screen. */
export function DetailPopupFrame({ title, label = title, headerRight, children }: DetailPopupFrameProps) {
  const styles = useStyles();
  const isCard = useDetailPopupLayout();
  const { top } = useSafeAreaInsets();
  const isFocused = useIsFocused();
  const goBack = useGoBack();
  const layer = useRef<ComponentRef<typeof View>>(null);
  useEscapeKey(isCard && isFocused, goBack);
  useLayerFocus(layer);
  // The content keeps its position in the tree at every width, so that typed text is not lost.
  return (
    <View style={isCard ? [styles.backdrop, { paddingTop: top + EDGE }] : styles.content}>
      {isCard ? <Backdrop onPress={goBack} /> : null}
      <View
        ref={layer}
        style={isCard ? styles.card : styles.content}
        role={isCard ? 'dialog' : undefined}
        aria-label={isCard ? label : undefined}
        aria-modal={(isCard && isFocused) || undefined}
        tabIndex={-1}
      >
        {isCard && title !== undefined ? (
          <View style={styles.header}>
            <BackButton hitSlop={8} onPress={goBack} />
            <Text style={styles.title} numberOfLines={1} accessibilityRole="header">
              {title}
            </Text>
            {headerRight}
          </View>
        ) : null}
        <View style={styles.content}>{children}</View>
      </View>
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  backdrop: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    padding: EDGE,
    backgroundColor: 'rgba(0,0,0,0.5)',
  },
  card: {
    flex: 1,
    width: '100%',
    maxWidth: DETAIL_POPUP_MAX_WIDTH,
    maxHeight: MAX_HEIGHT,
    overflow: 'hidden',
    borderWidth: StyleSheet.hairlineWidth,
    borderColor: colors.border,
    borderRadius: 16,
    backgroundColor: colors.background,
    outlineWidth: 0,
  },
  header: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 16,
    minHeight: 56,
    paddingHorizontal: 16,
    borderBottomWidth: StyleSheet.hairlineWidth,
    borderBottomColor: colors.border,
    backgroundColor: colors.surface,
  },
  title: { flex: 1, minWidth: 0, color: colors.text, fontSize: 17, lineHeight: 22, fontWeight: '600' },
  content: { flex: 1, outlineWidth: 0 },
}));
