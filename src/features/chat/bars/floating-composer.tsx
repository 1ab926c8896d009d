import { useLayoutEffect } from 'react';
import { View } from 'react-native';
import { useChatView } from '../chat-view';
import { ComposerArea } from '../composer/composer-area';

/** Messages scroll behind the composer. */
export function FloatingComposer() {
  return (
    <View pointerEvents="box-none" style={FLOATING}>
      <ComposerArea />
    </View>
  );
}

/** For bars that replace the composer and do not cover the timeline. */
export function useResetComposerHeight() {
  const { store } = useChatView();
  useLayoutEffect(() => store.setState({ composerHeight: 0 }), [store]);
}

const FLOATING = { position: 'absolute', right: 0, bottom: 0, left: 0 } as const;
