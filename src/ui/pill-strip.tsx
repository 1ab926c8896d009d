import type { ReactNode } from 'react';
import type { StyleProp, ViewStyle } from 'react-native';
import type { SharedValue } from 'react-native-reanimated';
import {
  PillTabsGroup,
  PillTabsScroller,
  pillTabsRowStyle,
  pillTabsScrollStyle,
  pillTabsStripContentStyle,
  pillTabsStripStyle,
  usePillTabsContainerStyle,
} from './pill-tabs';

interface PillStripProps {
  /** Pill tabs. */
  children: ReactNode;
  /** Makes the highlight follow the pages as they are swiped. */
  position?: SharedValue<number>;
  /** Scrolls the active tab into the middle. */
  centred?: boolean;
  style?: StyleProp<ViewStyle>;
}

/** A row of pill tabs under a search field. */
export function PillStrip({ children, position, centred, style }: PillStripProps) {
  const container = usePillTabsContainerStyle();
  return (
    <PillTabsScroller
      centred={centred}
      style={[pillTabsScrollStyle, container, pillTabsStripStyle, style]}
      contentContainerStyle={[pillTabsRowStyle, pillTabsStripContentStyle]}
      keyboardShouldPersistTaps="handled"
    >
      <PillTabsGroup position={position}>{children}</PillTabsGroup>
    </PillTabsScroller>
  );
}
