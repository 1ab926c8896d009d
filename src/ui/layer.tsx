import { type ComponentRef, type ReactNode, useRef } from 'react';
import { Pressable, type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';
import { useBackPress, useFocusTrap, useLayerFocus } from './back-press';
import { BACKDROP_STYLE } from './backdrop';
import { useCloseOnLeave } from './cover';
import { layerMark } from './layer-mark';
import { rightClick, useDismissOnOutsidePress } from './pointer';

interface LayerProps {
  /** Called when the user goes back, or taps outside the content. */
  onLeave(): void;
  /** Replaces `onLeave` for a tap outside. Null ignores such taps. */
  onPressOutside?: (() => void) | null;
  /** Screen reader label of the area outside; without it, they skip that area. */
  backdropLabel?: string;
  /** How much the background is dimmed, from 0 to 1. */
  backdropOpacity?: number;
  style?: StyleProp<ViewStyle>;
  children: ReactNode;
}

/** A menu or dialog over its parent. Keeps the keyboard focus while rendered, and closes with its screen. */
export function Layer(props: LayerProps) {
  const { onLeave, onPressOutside = onLeave, backdropLabel, backdropOpacity = 0.5, style, children } = props;
  const layer = useRef<ComponentRef<typeof View>>(null);
  useBackPress(true, onLeave);
  useCloseOnLeave(true, onLeave);
  useLayerFocus(layer);
  useFocusTrap(layer, /* withArrows */ true);
  useDismissOnOutsidePress(onPressOutside);
  return (
    <View
      ref={layer}
      style={[styles.layer, { backgroundColor: `rgba(0,0,0,${backdropOpacity})` }, style]}
      {...layerMark}
      tabIndex={-1}
    >
      <Pressable
        style={BACKDROP_STYLE}
        tabIndex={-1}
        accessible={backdropLabel !== undefined}
        accessibilityRole={backdropLabel === undefined ? undefined : 'button'}
        accessibilityLabel={backdropLabel}
        onPress={onPressOutside ?? undefined}
        {...rightClick(onPressOutside)}
      />
      {children}
    </View>
  );
}

const styles = StyleSheet.create({
  layer: { ...StyleSheet.absoluteFill, outlineWidth: 0 },
});
