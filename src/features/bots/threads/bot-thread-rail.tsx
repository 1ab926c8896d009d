import Feather from '@expo/vector-icons/Feather';
import type { ReactNode } from 'react';
import { Pressable, ScrollView, type StyleProp, Text, View, type ViewStyle } from 'react-native';
import Animated, { interpolate, type SharedValue, useAnimatedStyle } from 'react-native-reanimated';
import { TopicIcon } from '@/features/groups/topics/topic-icon';
import { type ByThread, sortByActivity } from '@/features/groups/topics/topic-order';
import { badgeCount } from '@/messaging/chat-texts';
import type { BotThread } from '@/model/types/bots';
import { MAIN_THREAD_KEY } from '@/store/thread-read-store';
import { contextMenuProps } from '@/ui/context-menu-props';
import { hitArea } from '@/ui/hit-area';
import { MaterialCommunityIcons } from '@/ui/icon-sets';
import { pressFade } from '@/ui/press-fill';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { BOT_THREAD_RAIL_ROOM, BOT_THREAD_RAIL_WIDTH, type ThreadViewProps } from './thread-view-props';
import { useMeasureInWindow } from './use-measure-in-window';

const ICON_SIZE = 36;
const MENU_GAP = 6;

interface BotThreadRailProps extends ThreadViewProps {
  onSwitchToTop(): void;
  /** A message sent while no thread is selected starts a new one. */
  canCreate: boolean;
  lastActivity: ByThread<number>;
  /** 0 when in place, 1 when fully hidden. */
  hidden: SharedValue<number>;
  style?: StyleProp<ViewStyle>;
}

/** Column of a bot's threads, to the left of its messages. */
export function BotThreadRail(props: BotThreadRailProps) {
  const { threads, selectedThreadId, onSelect, onThreadLongPress, lastActivity, unread, hidden } = props;
  const styles = useStyles();
  const { colors } = useTheme();
  const slideStyle = useAnimatedStyle(() => ({
    opacity: interpolate(hidden.get(), [0, 0.7, 1], [1, 0.6, 0]),
    transform: [{ translateX: -hidden.get() * (BOT_THREAD_RAIL_ROOM + 4) }],
  }));
  const isAllSelected = selectedThreadId === null;
  return (
    <Animated.View style={[styles.rail, props.style, slideStyle]}>
      <Pressable
        {...hitArea(6)}
        style={pressFade(styles.switch)}
        accessibilityRole="button"
        accessibilityLabel="Показывать темы сверху"
        onPress={props.onSwitchToTop}
      >
        <MaterialCommunityIcons name="dock-top" size={20} color={colors.textSecondary} />
      </Pressable>
      <ScrollView showsVerticalScrollIndicator={false} role="tablist">
        <RailItem
          label="Все"
          active={isAllSelected}
          unread={unread[MAIN_THREAD_KEY]}
          icon={
            <View style={[styles.all, isAllSelected && styles.chosenAll]}>
              <Feather
                name={props.canCreate ? 'edit' : 'message-square'}
                size={18}
                color={isAllSelected ? colors.onAccent : colors.textSecondary}
              />
            </View>
          }
          onPress={() => onSelect(null)}
        />
        {sortByActivity(threads, lastActivity).map((thread) => (
          <ThreadItem
            key={thread.id}
            thread={thread}
            active={selectedThreadId === thread.id}
            unread={unread[thread.id]}
            onPress={() => onSelect(thread.id)}
            onThreadLongPress={onThreadLongPress}
          />
        ))}
      </ScrollView>
    </Animated.View>
  );
}

interface RailItemProps {
  label: string;
  icon: ReactNode;
  active: boolean;
  unread: number | undefined;
  onPress(): void;
  onLongPress?(): void;
}

function RailItem({ label, icon, active, unread = 0, onPress, onLongPress }: RailItemProps) {
  const styles = useStyles();
  return (
    <Pressable
      style={pressFade(styles.item)}
      accessibilityRole="tab"
      aria-selected={active}
      onPress={onPress}
      {...contextMenuProps(onLongPress)}
    >
      {active ? <View style={styles.mark} /> : null}
      <View>
        {icon}
        {unread > 0 ? (
          <View style={styles.badge}>
            <Text style={styles.badgeText}>{badgeCount(unread)}</Text>
          </View>
        ) : null}
      </View>
      <Text style={[styles.label, active && styles.chosenLabel]} numberOfLines={1}>
        {label}
      </Text>
    </Pressable>
  );
}

type ThreadItemProps = Omit<RailItemProps, 'label' | 'icon' | 'onLongPress'> &
  Pick<ThreadViewProps, 'onThreadLongPress'> & { thread: BotThread };

function ThreadItem({ thread, onThreadLongPress, ...item }: ThreadItemProps) {
  const { ref, measure } = useMeasureInWindow();
  const openMenu = () =>
    measure(({ x, y, width }) => onThreadLongPress(thread, { x: x + width + MENU_GAP, y }));
  return (
    <View ref={ref} collapsable={false}>
      <RailItem
        {...item}
        label={thread.title}
        icon={<TopicIcon topic={thread} size={ICON_SIZE} />}
        onLongPress={openMenu}
      />
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  rail: {
    position: 'absolute',
    left: 6,
    width: BOT_THREAD_RAIL_WIDTH,
    overflow: 'hidden',
    borderRadius: 20,
    backgroundColor: colors.surfaceElevated,
    boxShadow: '0 1px 6px rgba(0,0,0,0.2)',
  },
  switch: { alignItems: 'center', paddingTop: 10, paddingBottom: 6 },
  item: { alignItems: 'center', gap: 3, paddingVertical: 6, paddingHorizontal: 4 },
  mark: {
    position: 'absolute',
    top: 12,
    left: 0,
    width: 3,
    height: 24,
    borderTopRightRadius: 3,
    borderBottomRightRadius: 3,
    backgroundColor: colors.accent,
  },
  all: {
    width: ICON_SIZE,
    height: ICON_SIZE,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 12,
    backgroundColor: colors.fillSubtle,
  },
  chosenAll: { backgroundColor: colors.accent },
  badge: {
    position: 'absolute',
    top: -4,
    right: -6,
    minWidth: 18,
    height: 18,
    alignItems: 'center',
    justifyContent: 'center',
    paddingHorizontal: 5,
    borderRadius: 9,
    backgroundColor: colors.accent,
  },
  badgeText: { color: colors.onAccent, fontSize: 11, lineHeight: 15, fontWeight: '700' },
  label: { maxWidth: '100%', color: colors.textSecondary, fontSize: 11, lineHeight: 14 },
  chosenLabel: { color: colors.accent, fontWeight: '600' },
}));
