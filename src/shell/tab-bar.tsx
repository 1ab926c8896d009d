import Feather from '@expo/vector-icons/Feather';
import type { BottomTabBarProps } from 'expo-router/js-tabs';
import { memo, type ReactNode } from 'react';
import { Pressable, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { getAvatarColor, getDisplayName, resolveAvatarUri } from '@/model/people';
import { isIosStandalonePwa } from '@/platform/device-info';
import { useAuthStore } from '@/store/auth-store';
import { useCallsStore } from '@/store/calls-store';
import { Avatar } from '@/ui/avatar';
import { Ionicons } from '@/ui/icon-sets';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { CHAT_CHROME_FOOTER_HEIGHT, useWideLayout } from '@/ui/wide-layout';

const PHONE_BAR_HEIGHT = 52;
const IOS_PWA_BOTTOM_LIFT = 24;
const ICON_SIZE = 24;

interface TabDefinition {
  label: string;
  icon(color: string): ReactNode;
}

const TABS: Record<string, TabDefinition> = {
  chats: {
    label: 'Чаты',
    icon: (color) => <Ionicons name="chatbubble-outline" size={ICON_SIZE} color={color} />,
  },
  contacts: {
    label: 'Контакты',
    icon: (color) => <Ionicons name="people-outline" size={ICON_SIZE} color={color} />,
  },
  feed: {
    label: 'Лента',
    icon: (color) => <Ionicons name="newspaper-outline" size={ICON_SIZE} color={color} />,
  },
  calls: {
    label: 'Звонки',
    icon: (color) => <Ionicons name="call-outline" size={ICON_SIZE} color={color} />,
  },
  profile: { label: 'Профиль', icon: (color) => <OwnAvatar color={color} /> },
};

function Badge({ count }: { count: number }) {
  const styles = useStyles();
  return (
    <View style={styles.badge}>
      <Text style={styles.badgeText}>{count}</Text>
    </View>
  );
}

function OwnAvatar({ color }: { color: string }) {
  const user = useAuthStore((state) => state.user);
  if (!user) return <Feather name="user" size={ICON_SIZE} color={color} />;
  return (
    <Avatar
      size={ICON_SIZE}
      name={getDisplayName(user)}
      color={getAvatarColor(user.id)}
      uri={resolveAvatarUri(user)}
    />
  );
}

export function useTabBarHeight(): number {
  return (useWideLayout() ? CHAT_CHROME_FOOTER_HEIGHT : PHONE_BAR_HEIGHT) + useBottomSpace();
}

function useBottomSpace(): number {
  const isWide = useWideLayout();
  const lift = !isWide && isIosStandalonePwa() ? IOS_PWA_BOTTOM_LIFT : 0;
  return useSafeAreaInsets().bottom + lift;
}

export function TabBar({ state, emitter, navigateToTab }: BottomTabBarProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const bottom = useBottomSpace();
  const height = useTabBarHeight();
  const missedCalls = useCallsStore((state) => state.missedBadgeCount);

  return (
    <View style={[styles.bar, { height, paddingBottom: bottom }]} accessibilityRole="tablist">
      {state.routes.map((route, index) => {
        const tab = TABS[route.name];
        if (!tab) return null;
        const isFocused = index === state.index;
        const missedCount = route.name === 'calls' ? missedCalls : 0;
        const color = isFocused ? colors.accent : colors.tabBarInactive;
        const open = () => {
          const event = emitter.emit({ type: 'tabPress', target: route.key, canPreventDefault: true });
          if (!isFocused && !event.defaultPrevented) navigateToTab(route.key);
        };
        return (
          <Pressable
            key={route.name} // `route.key` changes with the first visit, which would lose the focus
            style={styles.tab}
            accessibilityRole="tab"
            aria-selected={isFocused}
            accessibilityLabel={missedCount > 0 ? `${tab.label}, пропущенных: ${missedCount}` : tab.label}
            onPress={open}
          >
            <TabContent tab={tab} color={color} missedCount={missedCount} />
          </Pressable>
        );
      })}
    </View>
  );
}

/** Memoised, because the bar is re-rendered with every change of page. */
const TabContent = memo(function TabContent({
  tab,
  color,
  missedCount,
}: {
  tab: TabDefinition;
  color: string;
  missedCount: number;
}) {
  const styles = useStyles();
  return (
    <>
      <View>
        {tab.icon(color)}
        {missedCount > 0 ? <Badge count={missedCount} /> : null}
      </View>
      <Text style={[styles.label, { color }]}>{tab.label}</Text>
    </>
  );
});

const useStyles = makeStyles((colors) => ({
  bar: {
    flexDirection: 'row',
    overflow: 'hidden',
    borderTopWidth: 1,
    borderTopColor: colors.border,
    borderTopLeftRadius: 20,
    borderTopRightRadius: 20,
    backgroundColor: colors.tabBarBackgroundTranslucent,
  },
  tab: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: 2, outlineOffset: -2 },
  badge: {
    position: 'absolute',
    top: -5,
    left: ICON_SIZE - 10,
    minWidth: 18,
    height: 18,
    alignItems: 'center',
    justifyContent: 'center',
    paddingHorizontal: 4,
    borderRadius: 9,
    backgroundColor: colors.danger,
  },
  badgeText: { color: '#FFFFFF', fontSize: 11, lineHeight: 14, fontWeight: '600' },
  label: { fontSize: 10, lineHeight: 13 },
}));
