import { type ComponentRef, type ReactNode, useRef } from 'react';
import { Pressable, type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';
import { useBackPress, useLayerFocus, useLayerKeys } from './back-press';
import { useClosedWithScreen } from './cover';
import { layerMark } from './layer-mark';
import { OUTSIDE } from './outside';
import { rightClick, useDismissOnOutsidePress } from './pointer';

interface LayerProps {
  /** Called when the user goes back, or taps outside the content. */
  onLeave(): void;
  /** Replaces `onLeave` for a tap outside. Null ignores such taps. */
  onPressOutside?: (() => void) | null;
  /** Screen reader label of the area outside; without it, they skip that area. */
  outsideLabel?: string;
  /** How much the background is dimmed, from 0 to 1. */
  dims?: number;
  style?: StyleProp<ViewStyle>;
  children: ReactNode;
}

/** A menu or dialog over its parent. Keeps the keyboard focus while rendered, and closes with its screen. */
export function Layer(props: LayerProps) {
  const { onLeave, onPressOutside = onLeave, outsideLabel, dims = 0.5, style, children } = props;
  const layer = useRef<ComponentRef<typeof View>>(null);
  useBackPress(true, onLeave);
  useClosedWithScreen(true, onLeave);
  useLayerFocus(layer);
  useLayerKeys(layer, true);
  useDismissOnOutsidePress(onPressOutside);
  return (
    <View
      ref={layer}
      style={[styles.layer, { backgroundColor: `rgba(0,0,0,${dims})` }, style]}
      {...layerMark}
      tabIndex={-1}
    >
      <Pressable
        style={OUTSIDE}
        tabIndex={-1}
        accessible={outsideLabel !== undefined}
        accessibilityRole={outsideLabel === undefined ? undefined : 'button'}
        accessibilityLabel={outsideLabel}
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
