import { use, useEffect } from 'react';
import { Pressable, View } from 'react-native';
import Animated, { FadeIn, LinearTransition } from 'react-native-reanimated';
import { type ByThread, sortByActivity } from '@/features/groups/topics/topic-order';
import type { BotThread } from '@/model/types/bots';
import { MAIN_THREAD_KEY } from '@/store/thread-read-store';
import { hitArea } from '@/ui/hit-area';
import { MaterialCommunityIcons } from '@/ui/icon-sets';
import { PillTab, type PillTabProps, PillTabsScroller } from '@/ui/pill-tabs';
import { ScrollToTabContext } from '@/ui/pill-tabs-scroller';
import { pressFade } from '@/ui/press-fill';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { BOT_THREAD_BAR_HEIGHT, type ThreadViewProps } from './thread-view-props';
import { useMeasureInWindow } from './use-measure-in-window';

const MENU_GAP = 4;
const ANIMATION_MS = 280;

interface BotThreadBarProps extends ThreadViewProps {
  lastActivity: ByThread<number>;
  onSwitchToLeft?(): void;
}

/** Tabs for a bot's threads, above its messages. */
export function BotThreadBar(props: BotThreadBarProps) {
  const { threads, selectedThreadId, onSelect, onThreadLongPress, lastActivity, unread, onSwitchToLeft } =
    props;
  const styles = useStyles();
  const { scheme, colors } = useTheme();
  if (threads.length === 0) return null;
  const activeFill = scheme === 'dark' ? 'rgba(255,255,255,0.14)' : 'rgba(0,0,0,0.08)';
  return (
    <View style={styles.bar}>
      <View style={styles.strip}>
        {onSwitchToLeft ? (
          <Pressable
            {...hitArea(6)}
            style={pressFade(styles.switch)}
            accessibilityRole="button"
            accessibilityLabel="Показывать темы слева"
            onPress={onSwitchToLeft}
          >
            <MaterialCommunityIcons name="dock-left" size={18} color={colors.textSecondary} />
          </Pressable>
        ) : null}
        <PillTab
          label="Все"
          reserveBadge
          activeFill={activeFill}
          active={selectedThreadId === null}
          badge={unread[MAIN_THREAD_KEY]}
          onPress={() => onSelect(null)}
        />
        <PillTabsScroller centred style={styles.scroller} contentContainerStyle={styles.pills}>
          {sortByActivity(threads, lastActivity).map((thread, index) => (
            <ThreadPill
              key={thread.id}
              thread={thread}
              isFirst={index === 0}
              activeFill={activeFill}
              active={selectedThreadId === thread.id}
              badge={unread[thread.id]}
              onPress={() => onSelect(thread.id)}
              onThreadLongPress={onThreadLongPress}
            />
          ))}
        </PillTabsScroller>
      </View>
    </View>
  );
}

type ThreadPillProps = PillTabProps &
  Pick<ThreadViewProps, 'onThreadLongPress'> & { thread: BotThread; isFirst: boolean };

function ThreadPill({ thread, isFirst, onThreadLongPress, ...tab }: ThreadPillProps) {
  const { ref, measure } = useMeasureInWindow();
  const scrollToTab = use(ScrollToTabContext);
  const isActiveAtStart = isFirst && tab.active;
  useEffect(() => {
    // A new message moves its thread there, which may be out of view.
    if (isActiveAtStart) scrollToTab?.({ x: 0, width: 0 });
  }, [isActiveAtStart, scrollToTab]);
  const openMenu = () =>
    measure(({ x, y, height }) => onThreadLongPress(thread, { x, y: y + height + MENU_GAP }));
  return (
    <Animated.View entering={FadeIn.duration(ANIMATION_MS)} layout={LinearTransition.duration(ANIMATION_MS)}>
      <View ref={ref} collapsable={false}>
        <PillTab {...tab} reserveBadge label={thread.title} onLongPress={openMenu} />
      </View>
    </Animated.View>
  );
}

const useStyles = makeStyles((colors) => ({
  bar: { height: BOT_THREAD_BAR_HEIGHT, justifyContent: 'center', paddingHorizontal: 10 },
  strip: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 2,
    height: 34,
    paddingHorizontal: 4,
    borderRadius: 17,
    backgroundColor: colors.surfaceElevated,
    boxShadow: '0 1px 4px rgba(0,0,0,0.16)',
  },
  switch: { paddingHorizontal: 6 },
  scroller: { alignSelf: 'stretch', flex: 1, borderRadius: 13 },
  pills: { flexDirection: 'row', alignItems: 'center', gap: 2 },
}));
