import { useRef } from 'react';
import type { GestureResponderEvent, ViewProps } from 'react-native';
import { formatPlaybackTime } from '@/model/playback-time';

interface Scrubbing {
  /** Of the whole, in seconds. */
  duration: number;
  /** What the track shows, from 0 to 1. */
  shown: number;
  /** Where the finger is, from 0 to 1; null when it has gone. */
  onPreview(fraction: number | null): void;
  /** The finger was lifted there. */
  onSeek(fraction: number): void;
  /** A key or a screen reader asks for a little more or less. */
  onStep(by: 1 | -1): void;
}

/** For the line that shows how far something plays: a finger on it leads elsewhere when it is lifted. */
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
