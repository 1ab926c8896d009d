import { type ComponentRef, useEffect, useRef } from 'react';
import { type NativeScrollEvent, type NativeSyntheticEvent, View } from 'react-native';
import type { SharedMediaTab } from '@/model/types/groups';
import { bumpSharedMediaScroll, useSharedMediaSelection } from '@/store/shared-media-selection';
import { PillStrip } from '@/ui/pill-strip';
import { PillTab } from '@/ui/pill-tabs';
import { makeStyles } from '@/ui/theme/make-styles';
import { useWideLayout } from '@/ui/wide-layout';
import { SHARED_MEDIA_TABS } from './classify';
import { SharedMediaSelectionBar } from './selection-bar';
import { visibleTabStrip } from './visible-tab-strip';

interface SharedMediaTabsBarProps<Id extends string> {
  value: Id | SharedMediaTab;
  onChange(tab: Id | SharedMediaTab): void;
  /** Tabs before those of the shared media. */
  leadingTabs?: { id: Id; label: string }[];
}

/** Tab bar that sticks to the top while its screen scrolls. */
export function SharedMediaTabsBar<Id extends string = never>(props: SharedMediaTabsBarProps<Id>) {
  const { value, onChange, leadingTabs = [] } = props;
  const styles = useStyles();
  const isWide = useWideLayout();
  const strip = useRef<ComponentRef<typeof View>>(null);
  useEffect(() => {
    const element = strip.current;
    visibleTabStrip.current = element;
    return () => {
      if (visibleTabStrip.current === element) visibleTabStrip.current = null;
      useSharedMediaSelection.getState().clear();
    };
  }, []);
  return (
    <View ref={strip} style={styles.strip} collapsable={false}>
      <PillStrip centred>
        {[...leadingTabs, ...SHARED_MEDIA_TABS].map(({ id, label }, index) => (
          <PillTab key={id} index={index} active={id === value} label={label} onPress={() => onChange(id)} />
        ))}
      </PillStrip>
      <SharedMediaSelectionBar wide={isWide} />
    </View>
  );
}

/**
 * Call in the scroll handler of a screen with shared media. Updates the month badge, and returns whether less
 * than one more screenful is left.
 */
export function isNearScrollEnd({ nativeEvent }: NativeSyntheticEvent<NativeScrollEvent>): boolean {
  bumpSharedMediaScroll();
  const { layoutMeasurement, contentOffset, contentSize } = nativeEvent;
  return contentOffset.y + 2 * layoutMeasurement.height >= contentSize.height;
}

const useStyles = makeStyles((colors) => ({
  strip: { backgroundColor: colors.background },
}));
