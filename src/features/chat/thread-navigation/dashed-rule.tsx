import { View } from 'react-native';
import Svg, { Line } from 'react-native-svg';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';

/** Separates the threads of a bot. On phones, a single border of a view cannot be dashed. */
export function DashedRule() {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <View style={styles.rule} aria-hidden>
      <Svg width="100%" height={1}>
        <Line x2="100%" y1={0.5} y2={0.5} stroke={colors.textSecondary} strokeDasharray="6 5" />
      </Svg>
    </View>
  );
}

const useStyles = makeStyles(() => ({
  rule: { height: 1, marginTop: 10, marginBottom: 4, marginHorizontal: 12, opacity: 0.6 },
}));
