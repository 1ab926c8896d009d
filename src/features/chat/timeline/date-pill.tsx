import { useEffect, useRef, useState } from 'react';
import { Animated, Text } from 'react-native';
import { formatDateSeparator } from '@/model/times';
import { isOver } from '@/tools/is-over';
import { makeStyles } from '@/ui/theme/make-styles';
import { useCoveredTop } from '../thread-navigation/thread-navigation-position';
import type { ViewportReport } from './timeline-list-types';

const VISIBLE_MS = 1500;
/** A chat that has just opened scrolls on its own, which does not show the pill. */
const OPENING_MS = 1000;
/** Within this distance, the pill would overlap a date in the list. */
const PILL_HEIGHT = 44;

/** Shows the day of the topmost message while the user scrolls. */
export function useDatePill() {
  const [label, setLabel] = useState<string | null>(null);
  const opacity = useRef(new Animated.Value(0)).current;
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const [openedAt] = useState(Date.now);
  const lastTopmost = useRef<{ key: string; top: number } | null>(null);
  const coveredTop = useCoveredTop();
  useEffect(() => () => clearTimeout(timer.current), []);

  const fadeTo = (toValue: number, duration: number) =>
    Animated.timing(opacity, { toValue, duration, useNativeDriver: true }).start();

  const onViewportReport = ({ visible, toStart }: ViewportReport) => {
    const [first] = visible;
    if (!first) return;
    // When older messages load, the topmost one stays in place: the user has not scrolled.
    const previous = lastTopmost.current;
    const previousEntry = visible.find(({ entry }) => entry.key === previous?.key);
    const hasMoved = previous !== null && (!previousEntry || Math.abs(previousEntry.top - previous.top) > 1);
    lastTopmost.current = { key: first.entry.key, top: first.top };
    if (!hasMoved || !isOver(openedAt, OPENING_MS)) return;
    setLabel(formatDateSeparator(first.entry.row.createdAt));
    const isAtStart = toStart <= 0;
    const overlapsDate =
      isAtStart ||
      visible.some(({ entry, top }) => {
        if (entry.date === null) return false;
        // The first date of a chat is not at the top of its entry, but somewhere below the introduction.
        return entry.isFirstInChat || Math.abs(top - coveredTop) < PILL_HEIGHT;
      });
    fadeTo(overlapsDate ? 0 : 1, 120);
    clearTimeout(timer.current);
    timer.current = setTimeout(() => fadeTo(0, 250), VISIBLE_MS);
  };
  return { label, opacity, top: coveredTop + 8, onViewportReport };
}

export function DatePill({ pill }: { pill: ReturnType<typeof useDatePill> }) {
  const styles = useStyles();
  if (!pill.label) return null;
  return (
    <Animated.View
      pointerEvents="none"
      aria-hidden
      style={[styles.floating, { top: pill.top, opacity: pill.opacity }]}
    >
      <Text style={styles.text}>{pill.label}</Text>
    </Animated.View>
  );
}

const useStyles = makeStyles((colors) => ({
  floating: {
    position: 'absolute',
    alignSelf: 'center',
    paddingHorizontal: 12,
    paddingVertical: 5,
    borderRadius: 12,
    backgroundColor: colors.surfaceElevated,
    boxShadow: '0 1px 4px rgba(0, 0, 0, 0.3)',
  },
  text: { color: colors.textSecondary, fontSize: 12, fontWeight: '600' },
}));
