import { Pressable, Text, View } from 'react-native';
import { type ThemeScheme, useThemeStore } from '@/store/theme-store';
import { PillTabsScroller } from '@/ui/pill-tabs-scroller';
import { SectionLabel } from '@/ui/section-label';
import { makeStyles } from '@/ui/theme/make-styles';
import { COLOR_THEMES, type ColorTheme } from '@/ui/theme/palettes';
import { useThemeScheme } from '@/ui/theme/use-theme';
import { ChatWallpaper } from '@/ui/theme/wallpaper';
import { PREVIEW_ZOOM, PreviewBars } from '../wallpapers/preview-bars';

const TILE = { width: 96, height: 76 };

export function ColorThemeSection() {
  const styles = useStyles();
  const scheme = useThemeScheme();
  const selectedId = useThemeStore((state) => state.colorTheme);
  return (
    <View>
      <SectionLabel>Тема оформления</SectionLabel>
      <PillTabsScroller fullBleed contentContainerStyle={styles.strip}>
        {COLOR_THEMES.map((theme) => (
          <ColorThemeTile
            key={theme.id}
            theme={theme}
            scheme={scheme}
            selected={theme.id === selectedId}
            onPress={() => useThemeStore.getState().setColorTheme(theme.id)}
          />
        ))}
      </PillTabsScroller>
      <Text style={styles.hint}>
        Меняет основные цвета, сообщения и градиент фона чата. Узор или фото фона остаются прежними.
      </Text>
    </View>
  );
}

interface ColorThemeTileProps {
  theme: ColorTheme;
  scheme: ThemeScheme;
  selected: boolean;
  onPress(): void;
}

function ColorThemeTile({ theme, scheme, selected, onPress }: ColorThemeTileProps) {
  const styles = useStyles();
  const palette = theme.palettes[scheme];
  return (
    <Pressable
      accessibilityRole="radio"
      accessibilityLabel={theme.label}
      aria-checked={selected}
      style={styles.option}
      onPress={onPress}
    >
      <View style={[styles.tile, selected && { borderColor: palette.accent }]}>
        <ChatWallpaper
          colorTheme={theme.id}
          scheme={scheme}
          choice={{ kind: 'pattern', id: 1 }}
          zoom={PREVIEW_ZOOM}
          size={TILE}
        />
        <PreviewBars palette={palette} height={16} otherWidth={0.6} ownWidth={0.5} />
      </View>
      <Text
        numberOfLines={1}
        style={[styles.label, selected && { color: palette.accent, fontWeight: '600' }]}
      >
        {theme.label}
      </Text>
    </Pressable>
  );
}

const useStyles = makeStyles((colors) => ({
  strip: { gap: 10 },
  option: { width: TILE.width, alignItems: 'center', gap: 6 },
  tile: { ...TILE, overflow: 'hidden', borderWidth: 2, borderColor: 'transparent', borderRadius: 14 },
  /** In wide fonts, «Классическая» is wider than its tile. */
  label: { maxWidth: TILE.width + 10, color: colors.textSecondary, fontSize: 12, lineHeight: 16 },
  hint: { marginTop: 8, marginHorizontal: 4, color: colors.textSecondary, fontSize: 13, lineHeight: 18 },
}));
