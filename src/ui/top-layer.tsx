import { Fragment, type ReactNode, useEffect, useId } from 'react';
import { StyleSheet, View } from 'react-native';
import { create } from 'zustand';
import { WithoutTopBarInset } from './window-insets';

/** The open modal windows, topmost last, and the content above all of them. */
const useWindows = create<{ open: readonly string[]; content: ReadonlyMap<string, ReactNode> }>(() => ({
  open: [],
  content: new Map(),
}));

/**
 * Renders its children above everything that is open. On phones nothing from one window can be above another
 * one, so the topmost window renders them.
 */
export function TopLayer({ children }: { children: ReactNode }) {
  const id = useId();
  const hasNoWindows = useWindows(({ open }) => open.length === 0);
  useEffect(() => {
    const listOtherContent = () => [...useWindows.getState().content].filter(([key]) => key !== id);
    useWindows.setState({ content: new Map([...listOtherContent(), [id, children]]) });
    return () => useWindows.setState({ content: new Map(listOtherContent()) });
  }, [id, children]);
  return hasNoWindows ? children : null;
}

/** Must come first in every modal window, so that windows opening inside at the same time are above it. */
export function TopLayerOutlet() {
  const id = useId();
  useEffect(() => {
    useWindows.setState(({ open }) => ({ open: [...open, id] }));
    return () => useWindows.setState(({ open }) => ({ open: open.filter((other) => other !== id) }));
  }, [id]);
  const topContent = useWindows((state) => (state.open.at(-1) === id ? state.content : null));
  if (!topContent) return null;
  return (
    <WithoutTopBarInset>
      <View style={styles.layer}>
        {[...topContent].map(([key, content]) => (
          <Fragment key={key}>{content}</Fragment>
        ))}
      </View>
    </WithoutTopBarInset>
  );
}

const styles = StyleSheet.create({
  layer: { ...StyleSheet.absoluteFill, zIndex: 1000, pointerEvents: 'box-none' },
});
