import { View } from 'react-native';
import { makeStyles } from '@/ui/theme/make-styles';
import type { ThemePalette } from '@/ui/theme/palettes';

/** How much smaller than in a chat the pattern of a preview is. */
export const PREVIEW_ZOOM = 0.28;

interface PreviewBarsProps {
  /** The colours of the previewed theme, not those in force. */
  palette: ThemePalette;
  height: number;
  /** Shares of the width. */
  other: number;
  own: number;
}

/** A chat in small: somebody's message and the answer to it. */
export function PreviewBars({ palette, height, other, own }: PreviewBarsProps) {
  const styles = useStyles();
  const bar = { height, borderRadius: height / 2 };
  return (
    <View style={styles.bars}>
      <View style={[bar, { width: `${other * 100}%`, backgroundColor: palette.bubbleOther }]} />
      <View style={[bar, styles.own, { width: `${own * 100}%`, backgroundColor: palette.bubbleOwn }]} />
    </View>
  );
}

const useStyles = makeStyles(() => ({
  bars: { flex: 1, justifyContent: 'center', gap: 8, paddingHorizontal: 8, pointerEvents: 'none' },
  own: { alignSelf: 'flex-end' },
}));
