import { useLayoutEffect } from 'react';
import { View } from 'react-native';
import { ComposerArea } from '../composer/composer-area';
import { useChatView } from '../contract';

/** Messages scroll behind the composer. */
export function FloatingComposer() {
  return (
    <View pointerEvents="box-none" style={FLOATING}>
      <ComposerArea />
    </View>
  );
}

/** For bars that replace the composer and do not cover the timeline. */
export function useNoComposer() {
  const { store } = useChatView();
  useLayoutEffect(() => store.setState({ composerHeight: 0 }), [store]);
}

const FLOATING = { position: 'absolute', right: 0, bottom: 0, left: 0 } as const;
