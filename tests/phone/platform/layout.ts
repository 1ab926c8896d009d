/** Replaces the layout engine: elements that can grow fill the window, all others are one row high. */
import type { Component } from 'react';
import {
  Dimensions,
  type LayoutChangeEvent,
  ScrollView,
  StyleSheet,
  View,
  type ViewProps,
} from 'react-native';

const WINDOW = { width: 390, height: 844, scale: 3, fontScale: 1 };
const ROW_HEIGHT = 60;

const numberOr = (value: unknown, otherwise: number) => (typeof value === 'number' ? value : otherwise);

function sizeOf({ props }: Component<ViewProps>) {
  const { flex, width, height } = StyleSheet.flatten(props.style) ?? {};
  return {
    width: numberOr(width, WINDOW.width),
    height: numberOr(height, flex ? WINDOW.height : ROW_HEIGHT),
  };
}

type Laid = Component<ViewProps>;

const measured = {
  componentDidMount(this: Laid) {
    this.props.onLayout?.({ nativeEvent: { layout: { x: 0, y: 0, ...sizeOf(this) } } } as LayoutChangeEvent);
  },
  measure(this: Laid, tell: (...box: number[]) => void) {
    const { width, height } = sizeOf(this);
    tell(0, 0, width, height, 0, 0);
  },
  measureInWindow(this: Laid, tell: (...box: number[]) => void) {
    const { width, height } = sizeOf(this);
    tell(0, 0, width, height);
  },
};

Dimensions.set({ window: WINDOW, screen: WINDOW });
for (const component of [View, ScrollView]) {
  Object.assign((component as unknown as { prototype: object }).prototype, measured);
}
