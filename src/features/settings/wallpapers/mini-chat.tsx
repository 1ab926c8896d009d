import { View } from 'react-native';
import { type ThemeScheme, useThemeStore } from '@/store/theme-store';
import { makeStyles } from '@/ui/theme/make-styles';
import { paletteFor } from '@/ui/theme/use-theme';
import { ChatWallpaper } from '@/ui/theme/wallpaper';
import { PREVIEW_ZOOM, PreviewBars } from './preview-bars';

interface MiniChatProps {
  scheme: ThemeScheme;
  /** Makes the chat twice as wide as its box, which then shows the left half. */
  fullWidth?: boolean;
  /** Like `fullWidth`, but the box shows the right half. */
  offsetHalf?: boolean;
}

/** Previews a chat in one colour scheme, with the wallpaper selected for it. */
export function MiniChat({ scheme, fullWidth, offsetHalf }: MiniChatProps) {
  const styles = useStyles();
  const colorTheme = useThemeStore((state) => state.colorTheme);
  const palette = paletteFor(scheme, colorTheme);
  const isWiderThanBox = fullWidth || offsetHalf;
  const background = { backgroundColor: palette.chatBackground };
  return (
    <View style={styles.box}>
      <View style={[styles.chat, background, isWiderThanBox && styles.wide, offsetHalf && styles.shifted]}>
        <ChatWallpaper scheme={scheme} zoom={PREVIEW_ZOOM} size={{ width: 200, height: 260 }} />
        <PreviewBars palette={palette} height={16} otherWidth={0.6} ownWidth={0.5} />
      </View>
    </View>
  );
}

const useStyles = makeStyles(() => ({
  box: { flex: 1, overflow: 'hidden' },
  chat: { flex: 1, width: '100%' },
  wide: { width: '200%' },
  shifted: { marginLeft: '-100%' },
}));
