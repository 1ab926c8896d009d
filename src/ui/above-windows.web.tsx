import type { ReactNode } from 'react';
// @ts-expect-error It comes without types.
import { createPortal } from 'react-dom';
import { StyleSheet, View } from 'react-native';

/**
 * Draws what it holds above all that is open, full-screen windows and the app lock included. Only what has the pointer
 * events `auto` of its own takes presses.
 */
export const AboveWindows = ({ children }: { children: ReactNode }) =>
  createPortal(<View style={styles.layer}>{children}</View>, document.body);

const styles = StyleSheet.create({
  layer: {
    position: 'fixed' as 'absolute',
    top: 0,
    right: 0,
    bottom: 0,
    left: 0,
    zIndex: 10_000, // a modal window has 9999
    pointerEvents: 'none',
  },
});
