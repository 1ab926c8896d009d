import { ScrollView, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { Layer } from '@/ui/layer';
import { PopIn } from '@/ui/pop-in';
import { makeStyles } from '@/ui/theme/make-styles';
import { FilterRows } from './filter-rows';

const TOP_OFFSET = 52;

/** Filters of the feed. The menu stays open while the user changes them. */
export function FeedFilterMenu({ onClose }: { onClose(): void }) {
  const styles = useStyles();
  const { top } = useSafeAreaInsets();
  return (
    <Layer
      style={[styles.layer, { paddingTop: top + TOP_OFFSET }]}
      onLeave={onClose}
      backdropLabel="Закрыть меню"
    >
      <PopIn style={styles.shadow}>
        <View style={styles.card} role="dialog" aria-label="Показывать в ленте">
          <ScrollView>
            <FilterRows hasHints onLeave={onClose} />
          </ScrollView>
        </View>
      </PopIn>
    </Layer>
  );
}

const useStyles = makeStyles((colors) => ({
  /** Ends above the button for new posts. */
  layer: { alignItems: 'flex-end', paddingLeft: 8, paddingRight: 12, paddingBottom: 44 },
  shadow: {
    width: 300,
    maxWidth: '100%',
    maxHeight: '100%',
    borderRadius: 14,
    boxShadow: '0 10px 32px rgba(0,0,0,0.24)',
  },
  card: {
    flexShrink: 1,
    paddingBottom: 6,
    overflow: 'hidden',
    borderRadius: 14,
    backgroundColor: colors.surfaceElevated,
  },
}));
