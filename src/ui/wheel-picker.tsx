import { useEffect, useRef } from 'react';
import { FlatList, PixelRatio, StyleSheet, Text, View } from 'react-native';
import { adjustableProps } from './adjustable-props';
import { scrollWithoutAnimation, useSnapScrolling } from './snap-scrolling';
import { makeStyles } from './theme/make-styles';
import { baseRow, findRowOfOption, optionAt, rowCount, snapToOption, type Wheel } from './wheel-picker-maths';

export const WHEEL_ITEM_HEIGHT = PixelRatio.roundToNearestPixel(44);
export const WHEEL_HEIGHT = 3 * WHEEL_ITEM_HEIGHT;

export interface WheelOption<T> {
  value: T;
  label: string;
}

export interface WheelPickerProps<T> {
  /** At least one. */
  options: readonly WheelOption<T>[];
  /** Controlled by the caller, who passes the reported value back. */
  value: T;
  onChange: (value: T) => void;
  /** By default, wheels next to each other share the width equally. */
  width?: number;
  /** Wraps around from the end to the start. */
  loop?: boolean;
  accessibilityLabel?: string;
}

/** A wheel whose middle row is the selected option. */
export function WheelPicker<T extends number | string>(props: WheelPickerProps<T>) {
  const { options, value, onChange, width, loop = false, accessibilityLabel } = props;
  const styles = useStyles();
  const list = useRef<FlatList<number>>(null);
  /** The row in the middle, or the one that the wheel is scrolling to. */
  const shownRow = useRef<number | null>(null);
  const size = options.length;
  const wheel: Wheel = { size, loop };
  const selectedIndex = Math.max(
    0,
    options.findIndex((option) => option.value === value),
  );

  useEffect(() => {
    const target = findRowOfOption({ size, loop }, shownRow.current, selectedIndex);
    const isFirstRender = shownRow.current === null; // the list already opens at the right row
    shownRow.current = target.row;
    if (isFirstRender || !target.needsScroll) return;
    if (target.jumpTo !== null) scrollToRow(list.current, target.jumpTo, /* animated */ false);
    scrollToRow(list.current, target.row, /* animated */ true);
  }, [selectedIndex, size, loop]);

  const choose = (option: number) => {
    const next = options[option]?.value;
    if (next !== undefined && next !== value) onChange(next);
  };

  const { listProps, rowStyle } = useSnapScrolling(WHEEL_ITEM_HEIGHT, (offset, isAtRest, isUserScroll) => {
    const expectedRow = shownRow.current;
    const isElsewhere = expectedRow !== null && Math.round(offset / WHEEL_ITEM_HEIGHT) !== expectedRow;
    // The wheel is still scrolling to its value on a busy page, or the browser has moved it: the user did not
    // select this row.
    if (!isUserScroll && isElsewhere) return scrollToRow(list.current, expectedRow, /* animated */ false);
    const { row, option, jumpTo } = snapToOption(wheel, offset / WHEEL_ITEM_HEIGHT, isAtRest);
    const hasMoved = !isAtRest || row !== shownRow.current; // otherwise the app has scrolled it to its value
    shownRow.current = row;
    if (jumpTo !== null) scrollToRow(list.current, jumpTo, /* animated */ false);
    if (hasMoved) choose(option);
  });

  const step = (direction: number) => {
    const next = selectedIndex + direction;
    if (loop) choose(optionAt(wheel, next));
    else if (next >= 0 && next < size) choose(next);
  };

  return (
    <View
      style={[styles.wheel, width === undefined ? styles.fill : { width }]}
      {...adjustableProps(step)}
      accessibilityLabel={accessibilityLabel}
      aria-valuemin={0}
      aria-valuemax={size - 1}
      aria-valuenow={selectedIndex}
      aria-valuetext={options[selectedIndex]?.label}
    >
      <FlatList
        ref={list}
        data={Array.from({ length: rowCount(wheel) }, (_, row) => row)}
        keyExtractor={String}
        extraData={value}
        renderItem={({ item: row }) => {
          const option = options[optionAt(wheel, row)]!;
          return (
            <View style={[styles.row, rowStyle]}>
              <Text style={[styles.label, option.value === value && styles.chosen]} numberOfLines={1}>
                {option.label}
              </Text>
            </View>
          );
        }}
        getItemLayout={(_, index) => ({
          length: WHEEL_ITEM_HEIGHT,
          offset: index * WHEEL_ITEM_HEIGHT,
          index,
        })}
        initialScrollIndex={baseRow(wheel) + selectedIndex}
        contentContainerStyle={styles.listContent}
        showsVerticalScrollIndicator={false}
        nestedScrollEnabled
        tabIndex={-1}
        {...listProps}
      />
      <View style={styles.window} />
    </View>
  );
}

function scrollToRow(list: FlatList<number> | null, row: number, animated: boolean) {
  const offset = row * WHEEL_ITEM_HEIGHT;
  if (animated) list?.scrollToOffset({ offset, animated });
  else if (list) scrollWithoutAnimation(list, offset);
}

const useStyles = makeStyles((colors) => ({
  wheel: { height: WHEEL_HEIGHT, overflow: 'hidden', borderRadius: 10 },
  fill: { flex: 1 },
  // An empty row above the first and below the last, so that both can reach the middle.
  listContent: { paddingVertical: WHEEL_ITEM_HEIGHT },
  row: { height: WHEEL_ITEM_HEIGHT, alignItems: 'center', justifyContent: 'center', paddingHorizontal: 4 },
  label: { color: colors.textSecondary, fontSize: 17, textAlign: 'center' },
  chosen: { color: colors.text, fontSize: 19, fontWeight: '600' },
  window: {
    position: 'absolute',
    top: WHEEL_ITEM_HEIGHT,
    left: 0,
    right: 0,
    height: WHEEL_ITEM_HEIGHT,
    borderTopWidth: StyleSheet.hairlineWidth,
    borderBottomWidth: StyleSheet.hairlineWidth,
    borderColor: colors.accent,
    pointerEvents: 'none',
  },
}));
