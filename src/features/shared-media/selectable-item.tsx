import Feather from '@expo/vector-icons/Feather';
import type { ReactNode } from 'react';
import {
  type LayoutChangeEvent,
  Pressable,
  type StyleProp,
  StyleSheet,
  View,
  type ViewStyle,
} from 'react-native';
import type { SharedMediaEntry } from '@/model/types/groups';
import { useSharedMediaSelection } from '@/store/shared-media-selection';
import { isMouseDevice, rightClick } from '@/ui/pointer';
import { suppressClickAfterPress } from '@/ui/suppress-click';
import { makeStyles } from '@/ui/theme/make-styles';

const LONG_PRESS_MS = 400;

interface SelectableItemProps {
  item: SharedMediaEntry;
  style?: StyleProp<ViewStyle>;
  /** Moves the check mark out of the upper right corner. */
  checkStyle?: StyleProp<ViewStyle>;
  onLayout?(event: LayoutChangeEvent): void;
  /** Children that handle taps must call `selectOnLongPress` for long presses. */
  children: ReactNode;
}

export function selectOnLongPress(item: SharedMediaEntry) {
  suppressClickAfterPress(); // otherwise, the click would hit the new checkbox and deselect the entry
  const { selected, toggle } = useSharedMediaSelection.getState();
  if (!selected.has(item.key)) toggle(item);
}

export function SelectableItem({ item, style, checkStyle, onLayout, children }: SelectableItemProps) {
  const styles = useStyles();
  const isSelecting = useSharedMediaSelection((state) => state.selected.size > 0);
  const isSelected = useSharedMediaSelection((state) => state.selected.has(item.key));
  const select = () => selectOnLongPress(item);
  return (
    <Pressable
      style={style}
      delayLongPress={LONG_PRESS_MS}
      onLongPress={select}
      onLayout={onLayout}
      accessible={false}
      tabIndex={-1}
      {...rightClick(({ pageX: x, pageY: y }) => {
        if (isMouseDevice()) useSharedMediaSelection.setState({ menu: { item, x, y } });
        else select(); // browsers also report a long press as a right click
      })}
    >
      {children}
      {isSelecting ? (
        <Pressable
          style={[StyleSheet.absoluteFill, isSelected && styles.selected]}
          accessibilityRole="checkbox"
          aria-checked={isSelected}
          delayLongPress={LONG_PRESS_MS}
          onLongPress={select}
          onPress={() => useSharedMediaSelection.getState().toggle(item)}
        />
      ) : null}
      {isSelected ? (
        <View style={[styles.check, checkStyle]}>
          <Feather name="check" size={13} color="#FFFFFF" />
        </View>
      ) : null}
    </Pressable>
  );
}

const useStyles = makeStyles((colors) => ({
  selected: { backgroundColor: 'rgba(76,175,80,0.12)' },
  check: {
    position: 'absolute',
    top: 4,
    right: 4,
    width: 24,
    height: 24,
    alignItems: 'center',
    justifyContent: 'center',
    borderWidth: 2,
    borderColor: colors.background,
    borderRadius: 12,
    backgroundColor: '#4CAF50',
    pointerEvents: 'none',
  },
}));
