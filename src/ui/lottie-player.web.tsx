import { type ComponentRef, useEffect, useEffectEvent, useRef } from 'react';
import { StyleSheet, View } from 'react-native';
import { useIsInView } from './in-view.web';
import type { LottiePlayerProps } from './lottie-player-props';
import { type LottieRenderer, renderLottie } from './lottie-renderer';

export function LottiePlayer({ animation, playing, loop, progress, onLoad, onError }: LottiePlayerProps) {
  const box = useRef<ComponentRef<typeof View>>(null);
  // Null counts as in view, so that the still frame does not appear first.
  const isPlaying = useIsInView(box) !== false && playing;
  const renderer = useRef<LottieRenderer | null>(null);
  const report = useEffectEvent((isDrawn: boolean) => (isDrawn ? onLoad() : onError()));
  useEffect(() => {
    const element = box.current as unknown as HTMLElement;
    const newRenderer = renderLottie(element, animation as Blob, (isDrawn) => report(isDrawn));
    renderer.current = newRenderer;
    return () => newRenderer.end();
  }, [animation]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another animation must be displayed in the same way
  useEffect(() => {
    renderer.current?.show({ playing: isPlaying, loop, progress });
  }, [animation, isPlaying, loop, progress]);
  return <View ref={box} style={StyleSheet.absoluteFill} />;
}
