import { View } from 'react-native';
import { SkeletonBar } from '@/ui/skeleton-bar';
import { makeStyles } from '@/ui/theme/make-styles';
import { useCardFrame } from './card-frame';

/** Placeholder for the first cards. `topInset` is the height of the header over the list. */
export function FeedSkeleton({ topInset }: { topInset: number }) {
  return (
    <View style={{ flex: 1, paddingTop: topInset + 6, overflow: 'hidden' }}>
      <CardSkeleton />
      <CardSkeleton />
      <CardSkeleton />
    </View>
  );
}

function CardSkeleton() {
  const styles = useStyles();
  const frame = useCardFrame();
  return (
    <View style={frame.card}>
      <View style={[styles.row, styles.centred]}>
        <SkeletonBar width={48} height={48} />
        <View style={styles.names}>
          <SkeletonBar width="55%" />
          <SkeletonBar width="40%" height={11} />
        </View>
        <SkeletonBar width={18} height={18} />
        <SkeletonBar width={76} height={16} />
      </View>
      <View style={styles.row}>
        <View style={styles.lines}>
          <SkeletonBar width="95%" height={13} />
          <SkeletonBar width="80%" height={13} />
          <SkeletonBar width="90%" height={13} />
          <SkeletonBar width="50%" height={13} />
        </View>
        <SkeletonBar width={96} height={96} style={styles.image} />
      </View>
      <View style={[styles.row, styles.centred]}>
        <SkeletonBar width={32} height={30} />
        <View style={styles.actions}>
          <SkeletonBar width={19} height={19} />
          <SkeletonBar width={19} height={19} />
        </View>
      </View>
    </View>
  );
}

const useStyles = makeStyles(() => ({
  row: { flexDirection: 'row', gap: 12 },
  centred: { alignItems: 'center' },
  names: { flex: 1, gap: 6 },
  lines: { flex: 1, gap: 8, paddingTop: 4 },
  image: { borderRadius: 12 },
  actions: { flex: 1, flexDirection: 'row', justifyContent: 'flex-end', gap: 16 },
}));
