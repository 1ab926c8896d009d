import type { LayoutChangeEvent } from 'react-native';
import type { ChatView } from '../contract';

/** The next chat keeps as much room free from its first frame on. */
let lastHeight = 0;
export const lastComposerHeight = () => lastHeight;

/** Suggestions that float above the composer do not count: the messages stay where they are. */
export function measureComposer({ store }: ChatView, { nativeEvent }: LayoutChangeEvent) {
  lastHeight = Math.round(nativeEvent.layout.height);
  store.setState({ composerHeight: lastHeight });
}
