import { type ComponentRef, type RefObject, useEffect, useRef, useState } from 'react';
import { type LayoutChangeEvent, Text, View } from 'react-native';
import { useSharedMediaSelection } from '@/store/shared-media-selection';
import { makeStyles } from '@/ui/theme/make-styles';
import { formatMonthYear } from './shared-items';
import { visibleTabStrip } from './visible-tab-strip';

const VISIBLE_MS = 1200;

type ViewRef = ComponentRef<typeof View>;

interface Row {
  top: number;
  height: number;
  createdAt: string;
}

const measureView = (view: ViewRef | null) =>
  new Promise<{ top: number; bottom: number }>((resolve) => {
    if (!view) resolve({ top: 0, bottom: 0 });
    else view.measureInWindow((_x, y, _width, height) => resolve({ top: y, bottom: y + height }));
  });

/** Shows the month of the first visible row while a long list scrolls. Each list needs its own `key`. */
export function useMonthBadge(content: RefObject<ViewRef | null>) {
  const rows = useRef(new Map<string, Row>());
  const [badge, setBadge] = useState<{ text: string; top: number } | null>(null);
  const scrollTick = useSharedMediaSelection((state) => state.scrollTick);
  const [initialTick] = useState(scrollTick);

  useEffect(() => {
    if (scrollTick === initialTick || rows.current.size === 0) return;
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
      const firstVisible = [...rows.current.values()]
        .filter(({ top, height }) => top + height > hiddenHeight)
        .reduce<Row | null>((highest, row) => (!highest || row.top < highest.top ? row : highest), null);
      if (firstVisible) setBadge({ text: formatMonthYear(firstVisible.createdAt), top: hiddenHeight + 8 });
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
    /** Layout handler for every row of the list. */
    trackRow:
      (key: string, createdAt: string) =>
      ({ nativeEvent: { layout } }: LayoutChangeEvent) => {
        rows.current.set(key, { top: layout.y, height: layout.height, createdAt });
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
