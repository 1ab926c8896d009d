import { LinearGradient } from 'expo-linear-gradient';
import { translucent } from '@/ui/theme/palettes';
import { useTheme } from '@/ui/theme/use-theme';

const FADE_HEIGHT = 22;

/** Fades lists out towards the system area at the bottom of the screen. */
export function PanelBottomFade({ bottomInset = 0 }: { bottomInset?: number }) {
  const { surface } = useTheme().colors;
  if (bottomInset <= 0) return null;
  const height = bottomInset / 2 + FADE_HEIGHT;
  const shade = (opacity: number) => translucent(surface, opacity);
  // An S-curve from transparent to 70 %, which the rest of the area keeps.
  const quarter = FADE_HEIGHT / 4 / height;
  return (
    <LinearGradient
      pointerEvents="none"
      style={{ position: 'absolute', right: 0, bottom: 0, left: 0, height }}
      colors={[shade(0), shade(0.105), shade(0.35), shade(0.595), shade(0.7), shade(0.7)]}
      locations={[0, quarter, 2 * quarter, 3 * quarter, 4 * quarter, 1]}
    />
  );
}
