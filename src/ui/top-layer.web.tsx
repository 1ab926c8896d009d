import type { ReactNode } from 'react';
// @ts-expect-error It comes without types.
import { createPortal } from 'react-dom';
import { StyleSheet, View } from 'react-native';

/**
 * Renders its children above everything that is open, including full-screen windows and the app lock. Only
 * elements with their own pointer events set to `auto` can be clicked.
 */
export const TopLayer = ({ children }: { children: ReactNode }) =>
  createPortal(<View style={styles.layer}>{children}</View>, document.body);

const styles = StyleSheet.create({
  layer: {
    ...StyleSheet.absoluteFill,
    zIndex: 10_000, // a modal window has 9999
    pointerEvents: 'none',
  },
});
