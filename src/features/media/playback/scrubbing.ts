import { useRef } from 'react';
import type { GestureResponderEvent, ViewProps } from 'react-native';
import { formatPlaybackTime } from '@/model/playback-time';

interface Scrubbing {
  /** Total duration in seconds. */
  duration: number;
  /** Position shown on the track, from 0 to 1. */
  shown: number;
  /** Position of the finger, from 0 to 1; null once it is lifted. */
  onPreview(fraction: number | null): void;
  /** Called with the position at which the finger was lifted. */
  onSeek(fraction: number): void;
  /** Called when a key or a screen reader requests a small step. */
  onStep(by: 1 | -1): void;
}

/** Makes a progress track draggable. It seeks once the finger is lifted. */
export function useScrubbing({ duration, shown, onPreview, onSeek, onStep }: Scrubbing): ViewProps {
  const width = useRef(0);
  const fractionAt = ({ nativeEvent }: GestureResponderEvent) =>
    width.current > 0 ? Math.min(1, Math.max(0, nativeEvent.locationX / width.current)) : 0;
  return {
    onLayout({ nativeEvent }) {
      width.current = nativeEvent.layout.width;
    },
    onStartShouldSetResponder: () => true,
    onMoveShouldSetResponder: () => true,
    onResponderTerminationRequest: () => false,
    onResponderGrant: (event) => onPreview(fractionAt(event)),
    onResponderMove: (event) => onPreview(fractionAt(event)),
    onResponderRelease(event) {
      onPreview(null);
      onSeek(fractionAt(event));
    },
    onResponderTerminate: () => onPreview(null),
    focusable: true,
    accessibilityRole: 'adjustable',
    accessibilityLabel: 'Перемотка',
    'aria-valuemin': 0,
    'aria-valuemax': Math.round(duration),
    'aria-valuenow': Math.round(shown * duration),
    'aria-valuetext': formatPlaybackTime(shown * duration),
    accessibilityActions: [{ name: 'increment' }, { name: 'decrement' }],
    onAccessibilityAction: ({ nativeEvent }) => onStep(nativeEvent.actionName === 'increment' ? 1 : -1),
    onKeyDown({ nativeEvent: { key } }) {
      if (key === 'ArrowRight' || key === 'ArrowLeft') onStep(key === 'ArrowRight' ? 1 : -1);
    },
  };
}
