import Feather from '@expo/vector-icons/Feather';
import { Pressable, Text, View } from 'react-native';
import type { ThemeScheme, WallpaperChoice } from '@/store/theme-store';
import type { GlyphName } from '@/ui/glyphs';
import { pressFade } from '@/ui/press-fill';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { ChatWallpaper } from '@/ui/theme/wallpaper';
import { PREVIEW_ZOOM } from './preview-bars';

interface WallpaperTileProps {
  scheme: ThemeScheme;
  choice: WallpaperChoice;
  label: string;
  selected: boolean;
  icon?: GlyphName;
  onPress(): void;
}

export function WallpaperTile({ scheme, choice, label, selected, icon, onPress }: WallpaperTileProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <Pressable
      accessibilityRole="radio"
      aria-checked={selected}
      accessibilityLabel={label}
      style={pressFade(styles.column)}
      onPress={onPress}
    >
      <View style={[styles.tile, selected && styles.selected]}>
        <ChatWallpaper
          scheme={scheme}
          choice={choice}
          zoom={PREVIEW_ZOOM}
          size={{ width: 190, height: 320 }}
        />
        {icon ? <Feather name={icon} size={26} color="#FFFFFF" /> : null}
        {selected ? (
          <View style={styles.badge}>
            <Feather name="check" size={16} color={colors.onAccent} />
          </View>
        ) : null}
      </View>
      <Text style={styles.label}>{label}</Text>
    </Pressable>
  );
}

const useStyles = makeStyles((colors) => ({
  column: { width: '31%', alignItems: 'center', gap: 6 },
  tile: {
    width: '100%',
    aspectRatio: 0.6,
    alignItems: 'center',
    justifyContent: 'center',
    overflow: 'hidden',
    borderWidth: 2,
    borderColor: 'transparent',
    borderRadius: 14,
    backgroundColor: colors.chatBackground,
  },
  selected: { borderColor: colors.accent },
  badge: {
    position: 'absolute',
    top: 6,
    right: 6,
    width: 24,
    height: 24,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 12,
    backgroundColor: colors.accent,
  },
  label: { color: colors.textSecondary, fontSize: 12, lineHeight: 16 },
}));
