import { useRef } from 'react';
import type { GestureResponderEvent, ViewProps } from 'react-native';
import { formatPlaybackTime } from '@/model/playback-time';

interface ScrubbingOptions {
  /** Total duration in seconds. */
  duration: number;
  /** Position shown on the track, from 0 to 1. */
  fraction: number;
  /** Position of the finger, from 0 to 1; null once it is lifted. */
  onPreview(fraction: number | null): void;
  /** Called with the position at which the finger was lifted. */
  onSeek(fraction: number): void;
  /** Called when a key or a screen reader requests a small step. */
  onStep(direction: 1 | -1): void;
}

/** Makes a progress track draggable. It seeks once the finger is lifted. */
export function useScrubbing({ duration, fraction, onPreview, onSeek, onStep }: ScrubbingOptions): ViewProps {
  const width = useRef(0);
  const getFraction = ({ nativeEvent }: GestureResponderEvent) =>
    width.current > 0 ? Math.min(1, Math.max(0, nativeEvent.locationX / width.current)) : 0;
  return {
    onLayout({ nativeEvent }) {
      width.current = nativeEvent.layout.width;
    },
    onStartShouldSetResponder: () => true,
    onMoveShouldSetResponder: () => true,
    onResponderTerminationRequest: () => false,
    onResponderGrant: (event) => onPreview(getFraction(event)),
    onResponderMove: (event) => onPreview(getFraction(event)),
    onResponderRelease(event) {
      onPreview(null);
      onSeek(getFraction(event));
    },
    onResponderTerminate: () => onPreview(null),
    focusable: true,
    accessibilityRole: 'adjustable',
    accessibilityLabel: 'Перемотка',
    'aria-valuemin': 0,
    'aria-valuemax': Math.round(duration),
    'aria-valuenow': Math.round(fraction * duration),
    'aria-valuetext': formatPlaybackTime(fraction * duration),
    accessibilityActions: [{ name: 'increment' }, { name: 'decrement' }],
    onAccessibilityAction: ({ nativeEvent }) => onStep(nativeEvent.actionName === 'increment' ? 1 : -1),
    onKeyDown({ nativeEvent: { key } }) {
      if (key === 'ArrowRight' || key === 'ArrowLeft') onStep(key === 'ArrowRight' ? 1 : -1);
    },
  };
}
