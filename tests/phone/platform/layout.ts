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

const toNumber = (value: unknown, fallback: number) => (typeof value === 'number' ? value : fallback);

type LayoutComponent = Component<ViewProps>;

function getSize({ props }: LayoutComponent) {
  const { flex, width, height } = StyleSheet.flatten(props.style) ?? {};
  return {
    width: toNumber(width, WINDOW.width),
    height: toNumber(height, flex ? WINDOW.height : ROW_HEIGHT),
  };
}

const layoutMethods = {
  componentDidMount(this: LayoutComponent) {
    this.props.onLayout?.({ nativeEvent: { layout: { x: 0, y: 0, ...getSize(this) } } } as LayoutChangeEvent);
  },
  measure(this: LayoutComponent, callback: (...box: number[]) => void) {
    const { width, height } = getSize(this);
    callback(0, 0, width, height, 0, 0);
  },
  measureInWindow(this: LayoutComponent, callback: (...box: number[]) => void) {
    const { width, height } = getSize(this);
    callback(0, 0, width, height);
  },
};

Dimensions.set({ window: WINDOW, screen: WINDOW });
for (const component of [View, ScrollView]) {
  Object.assign((component as unknown as { prototype: object }).prototype, layoutMethods);
}
