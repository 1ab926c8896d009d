import Feather from '@expo/vector-icons/Feather';
import { useFocusEffect } from 'expo-router';
import { useCallback } from 'react';
import type { SharedValue } from 'react-native-reanimated';
import { useMinute } from '@/core/clock';
import { isScheduleActiveNow } from '@/features/notifications/notification-schedule';
import { spaceIdOf } from '@/model/spaces';
import { useConversationListStore } from '@/store/conversation-list-store';
import { useUnseenCounts } from '@/store/message-store';
import { useSpacesStore } from '@/store/spaces-store';
import { PillStrip } from '@/ui/pill-strip';
import { PillTab } from '@/ui/pill-tabs';
import { useTheme } from '@/ui/theme/use-theme';

interface SpaceSwitcherChipsProps {
  /** Moves the highlight along with a swipe between the spaces' lists. */
  position?: SharedValue<number>;
  /** Without these two, the chips switch the active space of the app. */
  selectedId?: string;
  onSelect?: (spaceId: string) => void;
}

/** One chip per space, with its unread count. Renders nothing for users with a single space. */
export function SpaceSwitcherChips({ position, selectedId, onSelect }: SpaceSwitcherChipsProps) {
  const { colors } = useTheme();
  const { spaces, spaceNames, activeSpaceId, setActiveSpace } = useSpacesStore();
  const unread = useUnreadBySpace();
  const now = new Date(useMinute()); // quiet hours start and end without any other update
  useFocusEffect(useCallback(() => void useSpacesStore.getState().refresh(), []));
  if (spaces.length < 2) return null;

  const selectedSpaceId = selectedId ?? activeSpaceId;
  return (
    <PillStrip position={position} centred>
      {spaces.map((space, index) => {
        const isActive = space.id === selectedSpaceId;
        const color = isActive ? colors.accent : colors.textSecondary;
        const name = spaceNames[space.id] ?? 'Пространство';
        return (
          <PillTab
            key={space.id}
            index={index}
            active={isActive}
            onPress={() => (onSelect ?? setActiveSpace)(space.id)}
            icon={space.isLegacy ? <Feather name="globe" size={16} color={color} /> : undefined}
            label={space.isLegacy ? undefined : name}
            accessibilityLabel={name}
            sign={
              isScheduleActiveNow(space, now) ? (
                <Feather name="minus-circle" size={15} color={color} />
              ) : undefined
            }
            badge={unread[space.id]}
            reserveBadge
          />
        );
      })}
    </PillStrip>
  );
}

function useUnreadBySpace(): Readonly<Record<string, number>> {
  const conversations = useConversationListStore((state) => state.conversations);
  return useUnseenCounts((countUnseen) => {
    const totals: Record<string, number> = {};
    for (const chat of conversations) {
      if (chat.type === 'system') continue;
      totals[spaceIdOf(chat)] = (totals[spaceIdOf(chat)] ?? 0) + countUnseen(chat);
    }
    return totals;
  });
}
