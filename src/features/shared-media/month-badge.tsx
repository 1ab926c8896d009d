import { type ComponentRef, type RefObject, useEffect, useEffectEvent, useRef, useState } from 'react';
import { type LayoutChangeEvent, Text, View } from 'react-native';
import type { SharedMediaEntry } from '@/model/types/groups';
import { useSharedMediaSelection } from '@/store/shared-media-selection';
import { makeStyles } from '@/ui/theme/make-styles';
import { formatMonthYear } from './shared-items';
import { visibleTabStrip } from './visible-tab-strip';

const VISIBLE_MS = 1200;

type ViewRef = ComponentRef<typeof View>;

const measureView = (view: ViewRef | null) =>
  new Promise<{ top: number; bottom: number }>((resolve) => {
    if (!view) resolve({ top: 0, bottom: 0 });
    else view.measureInWindow((_x, y, _width, height) => resolve({ top: y, bottom: y + height }));
  });

/**
 * Shows the month of the first visible row while a long list scrolls. `rows` has the first entry of each row,
 * from top to bottom. Each list needs its own `key`.
 */
export function useMonthBadge(content: RefObject<ViewRef | null>, rows: readonly SharedMediaEntry[]) {
  /** Not their positions: browsers do not report that a row has moved. */
  const rowHeights = useRef(new Map<string, number>());
  const [badge, setBadge] = useState<{ text: string; top: number } | null>(null);
  const scrollTick = useSharedMediaSelection((state) => state.scrollTick);
  const [initialTick] = useState(scrollTick);

  const showMonthAt = useEffectEvent((hiddenHeight: number) => {
    let bottom = 0;
    const firstVisible = rows.find(({ key }) => {
      bottom += rowHeights.current.get(key) ?? 0;
      return bottom > hiddenHeight;
    });
    if (firstVisible) setBadge({ text: formatMonthYear(firstVisible.createdAt), top: hiddenHeight + 8 });
  });

  useEffect(() => {
    if (scrollTick === initialTick) return;
    let isCurrent = true;
    const show = async () => {
      const [tabs, list] = await Promise.all([
        measureView(visibleTabStrip.current),
        measureView(content.current),
      ]);
      /** Height of the part of the list that has scrolled under the tabs. */
      const hiddenHeight = tabs.bottom - list.top;
      if (!isCurrent) return;
      if (hiddenHeight <= 0) return setBadge(null); // the top of the list is still visible below the tabs
      showMonthAt(hiddenHeight);
    };
    void show();
    const timer = setTimeout(() => setBadge(null), VISIBLE_MS);
    return () => {
      isCurrent = false;
      clearTimeout(timer);
    };
  }, [scrollTick, initialTick, content]);

  return {
    badge: badge ? <MonthBadge {...badge} /> : null,
    /** Returns the layout handler of a row. A gap below the row must be part of its height. */
    trackRow:
      ({ key }: SharedMediaEntry) =>
      ({ nativeEvent }: LayoutChangeEvent) => {
        rowHeights.current.set(key, nativeEvent.layout.height);
      },
  };
}

function MonthBadge({ text, top }: { text: string; top: number }) {
  const styles = useStyles();
  return (
    <View style={[styles.badge, { top }]}>
      <Text style={styles.text}>{text}</Text>
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  badge: {
    position: 'absolute',
    right: 12,
    paddingHorizontal: 10,
    paddingVertical: 5,
    borderRadius: 12,
    backgroundColor: colors.surfaceElevated,
    boxShadow: '0 2px 8px rgba(0,0,0,0.2)',
    pointerEvents: 'none',
  },
  text: { color: colors.text, fontSize: 13, lineHeight: 17, fontWeight: '600' },
}));
