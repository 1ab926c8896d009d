import { StyleSheet, View } from 'react-native';
import { GestureDetector, GestureStateManager, usePanGesture } from 'react-native-gesture-handler';
import { useSharedValue } from 'react-native-reanimated';
import type { ContentGestureProps } from './content-gesture-props';
import { resolveTouchOwner } from './sheet-gesture-rules';

/** Lets the user drag the sheet down by its page while the page is scrolled to the top. */
export function ContentGesture({ isEnabled, isPageAtTop, dragHandlers, children }: ContentGestureProps) {
  const { onUpdate, onDeactivate } = dragHandlers;
  const start = useSharedValue({ absoluteX: 0, absoluteY: 0 });
  const swipe = usePanGesture({
    enabled: isEnabled,
    manualActivation: true,
    onTouchesDown: ({ allTouches }) => {
      'worklet';
      const [touch] = allTouches;
      if (touch) start.set({ absoluteX: touch.absoluteX, absoluteY: touch.absoluteY });
    },
    onTouchesMove: ({ handlerTag, allTouches }) => {
      'worklet';
      const owner = resolveTouchOwner(start.get(), allTouches, isPageAtTop.get());
      if (owner === 'sheet') GestureStateManager.activate(handlerTag);
      if (owner === 'page') GestureStateManager.fail(handlerTag);
    },
    onUpdate,
    onDeactivate,
  });
  return (
    <GestureDetector gesture={swipe}>
      <View style={styles.fill}>{children}</View>
    </GestureDetector>
  );
}

const styles = StyleSheet.create({ fill: { flex: 1 } });
