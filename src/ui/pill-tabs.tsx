import { type ContextType, createContext, type ReactNode, use, useEffect, useState } from 'react';
import { type LayoutChangeEvent, Pressable, type StyleProp, Text, View, type ViewStyle } from 'react-native';
import Animated, {
  Easing,
  FadeIn,
  interpolateColor,
  LinearTransition,
  type SharedValue,
  useAnimatedStyle,
  useSharedValue,
  withTiming,
} from 'react-native-reanimated';
import { contextMenuProps } from './context-menu-props';
import { hitArea } from './hit-area';
import { getHighlightBox, getHighlightTrack, PILL_GAP, type PillBox } from './pill-geometry';
import { ScrollToTabContext } from './pill-tabs-scroller';
import { pressFade } from './press-fill';
import { makeStyles } from './theme/make-styles';
import { useTheme } from './theme/use-theme';

export { PillTabsScroller } from './pill-tabs-scroller';
export { arrowCursor, isMouseDevice, rightClick } from './pointer';

/** The same in every palette. */
const HIGHLIGHT = 'rgba(61, 155, 245, 0.32)';
const MAX_BADGE = 99;
const MOVE_MS = 280;
/** Maximum space above and below the tabs of a strip. It belongs to their touch area. */
const STRIP_HIT_SLOP = { top: 6, bottom: 6 };

/** Styles of the usual strip: the first two for the scroller's content, the others for the scroller. */
export const pillTabsRowStyle: ViewStyle = {
  flexDirection: 'row',
  alignItems: 'center',
  gap: PILL_GAP,
  paddingHorizontal: 12,
  paddingVertical: 6,
};
export const pillTabsStripContentStyle: ViewStyle = { paddingHorizontal: 4, paddingVertical: 4 };
export const pillTabsScrollStyle: ViewStyle = { flexGrow: 0 };
export const pillTabsStripStyle: ViewStyle = { marginHorizontal: 10, marginTop: 8 };

/** Makes the strip look like the search field above it. */
export function usePillTabsContainerStyle(): ViewStyle {
  return useStyles().container;
}

interface PillTabsContext {
  moveTo(box: PillBox, index: number | undefined): void;
  /** Only scrolls to the tab; `moveTo` also moves the highlight there. */
  scrollTo(box: PillBox, index: number | undefined): void;
  register(index: number, box: PillBox): void;
  /** Whether the highlight follows `position`, and not the calls of `moveTo`. */
  driven: boolean;
  position: SharedValue<number> | undefined;
}

const GroupContext = createContext<PillTabsContext | null>(null);

/** A row of tabs whose highlight slides to the selected one, or follows the pager's fractional `position`. */
export function PillTabsGroup({
  children,
  position,
}: {
  children: ReactNode;
  position?: SharedValue<number>;
}) {
  const styles = useStyles();
  const track = useSharedValue<PillBox[]>([]);
  /** Null until a tab is selected. */
  const indicator = useSharedValue<PillBox | null>(null);

  const [group] = useState(() => {
    // The JavaScript thread sees a new shared value with a delay, so these variables are read instead.
    const boxes: (PillBox | undefined)[] = [];
    let highlightTrack: PillBox[] = [];
    let scrollToTab: ContextType<typeof ScrollToTabContext> = null;
    let selected: [box: PillBox, index: number | undefined] | null = null;
    /** Browsers do not notify a tab that others have pushed it aside. */
    const toCurrentBox = (box: PillBox, index: number | undefined) => {
      const isRegistered = index !== undefined && boxes[index];
      return { ...box, x: isRegistered ? highlightTrack[index]!.x : box.x };
    };
    const scrollTo = (box: PillBox, index: number | undefined) => {
      selected = [box, index];
      scrollToTab?.(toCurrentBox(box, index));
    };
    const moveTo = (box: PillBox, index: number | undefined) => {
      const target = toCurrentBox(box, index);
      indicator.set(
        selected ? withTiming(target, { duration: 260, easing: Easing.out(Easing.cubic) }) : target,
      );
      scrollTo(box, index);
    };
    return {
      moveTo,
      scrollTo,
      setScrollToTab(next: typeof scrollToTab) {
        scrollToTab = next;
        if (selected) scrollToTab?.(toCurrentBox(...selected));
      },
      register(index: number, box: PillBox) {
        boxes[index] = box;
        highlightTrack = getHighlightTrack(boxes, box);
        track.set(highlightTrack);
        if (selected) moveTo(...selected);
      },
    };
  });

  const scrollToTab = use(ScrollToTabContext);
  useEffect(() => group.setScrollToTab(scrollToTab), [group, scrollToTab]);

  const indicatorStyle = useAnimatedStyle(() => {
    const box = position ? getHighlightBox(track.get(), position.get()) : indicator.get();
    if (!box) return { opacity: 0 };
    return {
      opacity: 1,
      width: box.width,
      height: box.height,
      transform: [{ translateX: box.x }, { translateY: box.y }],
    };
  });

  return (
    <View style={styles.group} role="tablist">
      <Animated.View style={[styles.indicator, indicatorStyle]} />
      <GroupContext value={{ ...group, driven: position !== undefined, position }}>{children}</GroupContext>
    </View>
  );
}

export interface PillTabProps {
  label?: string;
  icon?: ReactNode;
  active?: boolean;
  /** Displayed unless it is 0. */
  badge?: number;
  /** Reserves space for the badge, so that the label does not move. */
  reserveBadge?: boolean;
  /** A small icon over the left end. */
  sign?: ReactNode;
  /** Position in the group; required for sliding and swiping. */
  index?: number;
  onPress?: () => void;
  onLongPress?: () => void;
  style?: StyleProp<ViewStyle>;
  /** Animates tabs that are added, removed and reordered. All tabs of the group need it, and an `index`. */
  animatesLayout?: boolean;
  /** Background of a tab outside a group. */
  activeFill?: string;
  accessibilityLabel?: string;
}

export function PillTab(props: PillTabProps) {
  const { label, icon, active = false, badge, reserveBadge, sign, index, onPress, onLongPress } = props;
  const styles = useStyles();
  const { colors } = useTheme();
  const group = use(GroupContext);
  const name = props.accessibilityLabel ?? label;
  const position = group?.position;
  const progress = useSharedValue(active ? 1 : 0);
  useEffect(() => {
    progress.set(withTiming(active ? 1 : 0, { duration: 180 }));
  }, [active, progress]);
  const [box, setBox] = useState<PillBox | null>(null);
  useRegisterTab(group, box, index, active);

  const fillStyle = useAnimatedStyle(() => ({ opacity: progress.get() }));
  const labelStyle = useAnimatedStyle(() => {
    const fraction =
      position && index !== undefined ? Math.max(0, 1 - Math.abs(position.get() - index)) : progress.get();
    return { color: interpolateColor(fraction, [0, 1], [colors.textSecondary, colors.accent]) };
  });

  const handleLayout = ({ nativeEvent: { layout } }: LayoutChangeEvent) =>
    setBox({ x: layout.x, y: layout.y, width: layout.width, height: layout.height });
  const tab = (
    <Pressable
      {...hitArea(STRIP_HIT_SLOP)}
      style={pressFade([styles.tab, props.style])}
      onLayout={props.animatesLayout ? undefined : handleLayout}
      onPress={onPress}
      {...contextMenuProps(onLongPress)}
      accessibilityRole="tab"
      aria-selected={active}
      accessibilityLabel={badge ? [name, `непрочитанных: ${badge}`].filter(Boolean).join(', ') : name}
    >
      {group ? null : (
        <Animated.View style={[styles.fill, { backgroundColor: props.activeFill ?? HIGHLIGHT }, fillStyle]} />
      )}
      <View
        style={[
          styles.content,
          badge || reserveBadge ? styles.withBadge : null,
          badge && badge > MAX_BADGE ? styles.wideBadge : null,
        ]}
      >
        {icon}
        {label ? (
          <Animated.Text style={[styles.label, labelStyle]} numberOfLines={1}>
            {label}
          </Animated.Text>
        ) : null}
      </View>
      {sign ? <View style={styles.sign}>{sign}</View> : null}
      {badge ? (
        <View style={styles.badge}>
          <Text style={styles.badgeText}>{badge > MAX_BADGE ? `${MAX_BADGE}+` : badge}</Text>
        </View>
      ) : null}
    </Pressable>
  );
  if (!props.animatesLayout) return tab;
  return (
    <Animated.View
      entering={FadeIn.duration(MOVE_MS)}
      layout={LinearTransition.duration(MOVE_MS)}
      onLayout={handleLayout}
    >
      {tab}
    </Animated.View>
  );
}

/** Reports the tab's position to the group, and moves the highlight there when the tab is selected. */
function useRegisterTab(
  group: PillTabsContext | null,
  box: PillBox | null,
  index: number | undefined,
  active: boolean,
) {
  const register = group?.register;
  const select = group?.driven ? group.scrollTo : group?.moveTo;
  useEffect(() => {
    if (box && index !== undefined) register?.(index, box);
  }, [register, box, index]);
  useEffect(() => {
    if (box && active) select?.(box, index);
  }, [select, box, index, active]);
}

const useStyles = makeStyles((colors) => ({
  container: { borderRadius: 22, backgroundColor: colors.searchField },
  group: { flexDirection: 'row', alignItems: 'center', gap: PILL_GAP },
  indicator: {
    position: 'absolute',
    top: 0,
    left: 0,
    borderRadius: 16,
    backgroundColor: HIGHLIGHT,
    pointerEvents: 'none',
  },
  tab: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    minHeight: 22,
    paddingHorizontal: 16,
    borderRadius: 16,
  },
  content: { flexDirection: 'row', alignItems: 'center', gap: 6 },
  // Not on the tab itself: browsers only report a change inside an element's padding.
  withBadge: { paddingHorizontal: 6 },
  wideBadge: { paddingRight: 16 },
  fill: {
    position: 'absolute',
    top: 0,
    right: 0,
    bottom: 0,
    left: 0,
    borderRadius: 16,
    pointerEvents: 'none',
  },
  label: { fontSize: 14, lineHeight: 20, fontWeight: '600' },
  sign: {
    position: 'absolute',
    top: 0,
    bottom: 0,
    left: 4,
    justifyContent: 'center',
    pointerEvents: 'none',
  },
  badge: {
    position: 'absolute',
    right: 3,
    top: '50%',
    marginTop: -9,
    minWidth: 18,
    height: 18,
    alignItems: 'center',
    justifyContent: 'center',
    paddingHorizontal: 3,
    borderRadius: 9,
    backgroundColor: colors.accent,
  },
  badgeText: { color: colors.onAccent, fontSize: 11, lineHeight: 14, fontWeight: '700' },
}));
