import { View } from 'react-native';
import { makeStyles } from '@/ui/theme/make-styles';
import type { ThemePalette } from '@/ui/theme/palettes';

/** Scale of the wallpaper pattern in a preview, relative to a chat. */
export const PREVIEW_ZOOM = 0.28;

interface PreviewBarsProps {
  /** Colours of the previewed theme, not of the active one. */
  palette: ThemePalette;
  height: number;
  /** Widths of the received and the sent message, as fractions of the available width. */
  otherWidth: number;
  ownWidth: number;
}

/** Previews a chat as two bars: a received message and the reply. */
export function PreviewBars({ palette, height, otherWidth, ownWidth }: PreviewBarsProps) {
  const styles = useStyles();
  const bar = { height, borderRadius: height / 2 };
  return (
    <View style={styles.bars}>
      <View style={[bar, { width: `${otherWidth * 100}%`, backgroundColor: palette.bubbleOther }]} />
      <View style={[bar, styles.own, { width: `${ownWidth * 100}%`, backgroundColor: palette.bubbleOwn }]} />
    </View>
  );
}

const useStyles = makeStyles(() => ({
  bars: { flex: 1, justifyContent: 'center', gap: 8, paddingHorizontal: 8, pointerEvents: 'none' },
  own: { alignSelf: 'flex-end' },
}));
