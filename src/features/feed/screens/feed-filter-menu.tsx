import { type ComponentRef, useRef } from 'react';
import { Pressable, StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useBackPress, useLayerFocus } from '@/ui/back-press';
import { PopIn } from '@/ui/pop-in';
import { makeStyles } from '@/ui/theme/make-styles';
import { FilterRows } from './filter-rows';

const BELOW_BUTTON = 52;

/** Stays open while kinds are switched. */
export function FeedFilterMenu({ onClose }: { onClose(): void }) {
  const styles = useStyles();
  const { top } = useSafeAreaInsets();
  const layer = useRef<ComponentRef<typeof View>>(null);
  useBackPress(true, onClose);
  useLayerFocus(layer);
  return (
    <View ref={layer} style={[styles.layer, { paddingTop: top + BELOW_BUTTON }]} aria-modal tabIndex={-1}>
      <Pressable style={styles.backdrop} onPress={onClose} tabIndex={-1} accessibilityLabel="Закрыть меню" />
      <PopIn style={styles.shadow}>
        <View style={styles.card} role="dialog" aria-label="Показывать в ленте">
          <FilterRows hasHints onLeave={onClose} />
        </View>
      </PopIn>
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  layer: {
    ...StyleSheet.absoluteFill,
    alignItems: 'flex-end',
    paddingRight: 12,
    outlineWidth: 0,
    backgroundColor: 'rgba(0,0,0,0.5)',
  },
  backdrop: { ...StyleSheet.absoluteFill, cursor: 'auto' },
  shadow: { borderRadius: 14, boxShadow: '0 10px 32px rgba(0,0,0,0.24)' },
  card: {
    width: 300,
    paddingBottom: 6,
    overflow: 'hidden',
    borderRadius: 14,
    backgroundColor: colors.surfaceElevated,
  },
}));
