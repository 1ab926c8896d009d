/** A phone's window with a status bar and a navigation bar, for `SafeAreaProvider`. */
export const WINDOW_METRICS = {
  frame: { x: 0, y: 0, width: 392, height: 800 },
  insets: { top: 24, right: 0, bottom: 16, left: 0 },
};
