import { useLayoutEffect } from 'react';
import { View } from 'react-native';
import { ComposerArea } from '../composer/composer-area';
import { useChatView } from '../contract';

/** The next chat keeps as much room free from its first frame on. */
let lastHeight = 0;
export const lastComposerHeight = () => lastHeight;

/** The messages run on behind it. */
export function FloatingComposer() {
  const { store } = useChatView();
  return (
    <View
      pointerEvents="box-none"
      style={FLOATING}
      onLayout={({ nativeEvent }) => {
        lastHeight = Math.round(nativeEvent.layout.height);
        store.setState({ composerHeight: lastHeight });
      }}
    >
      <ComposerArea />
    </View>
  );
}

/** For what stands below the timeline instead and covers nothing of it. */
export function useNoComposer() {
  const { store } = useChatView();
  useLayoutEffect(() => store.setState({ composerHeight: 0 }), [store]);
}

const FLOATING = { position: 'absolute', right: 0, bottom: 0, left: 0 } as const;
