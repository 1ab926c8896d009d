import { useLayoutEffect } from 'react';
import { View } from 'react-native';
import { ComposerArea } from '../composer/composer-area';
import { useChatView } from '../contract';

/** The messages run on behind it. */
export function FloatingComposer() {
  return (
    <View pointerEvents="box-none" style={FLOATING}>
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
