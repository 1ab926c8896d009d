import Feather from '@expo/vector-icons/Feather';
import { type ReactNode, useEffect, useRef, useState } from 'react';
import { Animated, Easing, View } from 'react-native';
import type { MessageRow } from '@/model/types/timeline';
import { makeStyles } from '@/ui/theme/make-styles';
import { isInvitation } from '../actions/open-menu';
import { useChatState } from '../chat-view';
import { getAvatarScaleBesideMark, useSelectionShift } from './bubble-width';

const SHIFT_MS = 220;

/** The checkbox beside a message in selection mode. */
export function SelectionMark({ row }: { row: MessageRow }) {
  const styles = useStyles();
  const isSelecting = useChatState((state) => state.selectedIds !== null);
  const isSelected = useChatState(({ selectedIds }) =>
    Boolean(row.messageId && selectedIds?.has(row.messageId)),
  );
  if (!isSelecting || !row.messageId || isInvitation(row)) return null;
  return (
    <View style={styles.column} pointerEvents="none">
      <View
        style={[styles.mark, isSelected && styles.marked]}
        accessible
        accessibilityRole="checkbox"
        aria-checked={isSelected}
        accessibilityLabel="Сообщение выбрано"
      >
        {isSelected ? <Feather name="check" size={13} color="#FFFFFF" /> : null}
      </View>
    </View>
  );
}

/** Animates from 0 to 1 when selection mode starts, and back when it ends. */
function useSlide(active: boolean) {
  const [progress] = useState(() => new Animated.Value(active ? 1 : 0));
  const lastActive = useRef(active);
  useEffect(() => {
    if (lastActive.current === active) return; // new rows appear in their final position
    lastActive.current = active;
    const slide = Animated.timing(progress, {
      toValue: active ? 1 : 0,
      duration: SHIFT_MS,
      easing: Easing.out(Easing.cubic),
      useNativeDriver: true,
    });
    slide.start();
    return () => slide.stop();
  }, [active, progress]);
  return progress;
}

interface SelectionShiftProps {
  active: boolean;
  hasAvatar: boolean;
  children: ReactNode;
}

/** Moves other people's messages to make room for the mark; the user's own already have room. */
export function SelectionShift({ active, hasAvatar, children }: SelectionShiftProps) {
  const shift = useSelectionShift(hasAvatar);
  const progress = useSlide(active);
  return (
    <Animated.View style={{ transform: [{ translateX: Animated.multiply(progress, shift) }] }}>
      {children}
    </Animated.View>
  );
}

/** Shrinks the avatar to make room for the mark where a wide bubble cannot move far enough. */
export function AvatarBesideMark({ active, children }: { active: boolean; children: ReactNode }) {
  const minScale = getAvatarScaleBesideMark(useSelectionShift(/* hasAvatar */ true));
  const scale = useSlide(active).interpolate({ inputRange: [0, 1], outputRange: [1, minScale] });
  return (
    <Animated.View style={{ transformOrigin: 'right', transform: [{ scale }] }}>{children}</Animated.View>
  );
}

const useStyles = makeStyles((colors) => ({
  column: { position: 'absolute', top: 0, bottom: 0, left: 2, justifyContent: 'center' },
  mark: {
    width: 22,
    height: 22,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 11,
    borderWidth: 2,
    borderColor: colors.textSecondary,
    backgroundColor: colors.surface,
  },
  marked: { borderColor: colors.online, backgroundColor: colors.online },
}));
