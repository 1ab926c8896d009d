import { Text, View } from 'react-native';
import Svg, { Circle } from 'react-native-svg';
import type { StorageCategory, StorageUsage } from '@/messaging/storage-usage';
import { SkeletonBar } from '@/ui/skeleton-bar';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { CATEGORY_STYLES } from './categories';
import { formatBytes } from './format-bytes';

const SIDE = 180;
const RADIUS = 73;
const STROKE = 34;
const CIRCUMFERENCE = 2 * Math.PI * RADIUS;
const GAP = 3;

interface UsageDonutProps {
  /** Null until measured. */
  usage: StorageUsage | null;
  categories: StorageCategory[];
  total: number;
}

/** One arc for each category, clockwise from the top. */
export function UsageDonut({ usage, categories, total }: UsageDonutProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const gap = categories.length > 1 ? GAP : 0;
  let nextStart = 0;
  const arcs = categories.map((category) => {
    const length = ((usage?.[category] ?? 0) / total) * CIRCUMFERENCE;
    const arc = { category, start: nextStart, arcLength: Math.max(length - gap, 1) };
    nextStart += length;
    return arc;
  });
  const ring = { cx: SIDE / 2, cy: SIDE / 2, r: RADIUS, strokeWidth: STROKE, fill: 'none' } as const;
  const [number, unit] = formatBytes(total).split(' ');
  return (
    <View style={styles.donut}>
      <Svg width={SIDE} height={SIDE}>
        <Circle {...ring} stroke={colors.border} />
        {arcs.map(({ category, start, arcLength }) => (
          <Circle
            key={category}
            {...ring}
            stroke={CATEGORY_STYLES[category].color}
            strokeDasharray={`${arcLength} ${CIRCUMFERENCE - arcLength}`}
            strokeDashoffset={-start}
            transform={`rotate(-90 ${SIDE / 2} ${SIDE / 2})`}
          />
        ))}
      </Svg>
      <View style={styles.center}>
        {usage ? (
          <>
            <Text style={styles.number}>{number}</Text>
            <Text style={styles.unit}>{unit}</Text>
          </>
        ) : (
          <SkeletonBar width={70} height={26} />
        )}
      </View>
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  donut: { width: SIDE, height: SIDE, alignSelf: 'center' },
  center: {
    position: 'absolute',
    inset: 0,
    alignItems: 'center',
    justifyContent: 'center',
    pointerEvents: 'none',
  },
  number: { color: colors.text, fontSize: 26, lineHeight: 32, fontWeight: '700' },
  unit: { color: colors.textSecondary, fontSize: 14 },
}));
