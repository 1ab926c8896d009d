import { useRef, useState } from 'react';
import { Text, View } from 'react-native';
import { appAlert } from '@/store/alert-store';
import { type ThemeScheme, useThemeStore, type WallpaperPatternId } from '@/store/theme-store';
import { Card } from '@/ui/cards';
import { PillTab, pillTabsRowStyle, usePillTabsContainerStyle } from '@/ui/pill-tabs';
import { SectionLabel } from '@/ui/section-label';
import { SettingsRow } from '@/ui/settings-row';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme, useThemeScheme } from '@/ui/theme/use-theme';
import { ImagePickerUnavailableError, pickWallpaperPhoto } from './pick-photo';
import { DEFAULT_WALLPAPER_COLOR, WallpaperColorSheet } from './wallpaper-color-sheet';
import { WallpaperTile } from './wallpaper-tile';

const PATTERN_IDS: WallpaperPatternId[] = [1, 2];
const TABS = [
  { scheme: 'light', label: 'Светлая тема' },
  { scheme: 'dark', label: 'Тёмная тема' },
] as const;

/**
 * Returns the scheme whose wallpaper is edited: the active one, until the user selects the other tab. When
 * the app switches between light and dark, the selection follows.
 */
function useSchemeTab() {
  const activeScheme = useThemeScheme();
  const [tab, setTab] = useState({ activeScheme, scheme: activeScheme });
  if (tab.activeScheme !== activeScheme) setTab({ activeScheme, scheme: activeScheme });
  return { scheme: tab.scheme, choose: (scheme: ThemeScheme) => setTab({ activeScheme, scheme }) };
}

function usePhotoImport(scheme: ThemeScheme) {
  const isRunning = useRef(false);
  const [isBusy, setBusy] = useState(false);
  const pick = async () => {
    if (isRunning.current) return;
    isRunning.current = true;
    setBusy(true);
    const { wallpapers, selectPhoto } = useThemeStore.getState();
    try {
      const path = await pickWallpaperPhoto(scheme, wallpapers[scheme].photo);
      if (path) selectPhoto(scheme, path);
    } catch (error) {
      appAlert(
        'Не удалось выбрать фото',
        error instanceof ImagePickerUnavailableError
          ? 'Выбор фото недоступен — обновите приложение.'
          : undefined,
      );
    }
    isRunning.current = false;
    setBusy(false);
  };
  return { isBusy, pick };
}

export function WallpaperSection() {
  const styles = useStyles();
  const { colors } = useTheme();
  const tabsContainer = usePillTabsContainerStyle();
  const { scheme, choose } = useSchemeTab();
  const photo = usePhotoImport(scheme);
  return (
    <View>
      <SectionLabel>Фон чата</SectionLabel>
      <View role="tablist" style={[pillTabsRowStyle, tabsContainer, styles.tabs]}>
        {TABS.map((tab) => (
          <PillTab
            key={tab.scheme}
            label={tab.label}
            active={tab.scheme === scheme}
            style={styles.tab}
            onPress={() => choose(tab.scheme)}
          />
        ))}
      </View>
      <Card divided>
        <SettingsRow
          icon="image"
          iconBackground={null}
          iconColor={colors.accent}
          title="Выбрать из галереи"
          titleColor={colors.accent}
          busy={photo.isBusy}
          onPress={() => void photo.pick()}
        />
        <Tiles scheme={scheme} />
      </Card>
      <Text style={styles.hint}>Фон выбирается отдельно для светлой и тёмной темы.</Text>
    </View>
  );
}

function Tiles({ scheme }: { scheme: ThemeScheme }) {
  const styles = useStyles();
  const { choice, photo, color } = useThemeStore((state) => state.wallpapers[scheme]);
  const { selectPattern, selectPhoto, selectColor } = useThemeStore.getState();
  const [isColorSheetOpen, setColorSheetOpen] = useState(false);
  return (
    <View style={styles.tiles}>
      {PATTERN_IDS.map((id) => (
        <WallpaperTile
          key={id}
          scheme={scheme}
          choice={{ kind: 'pattern', id }}
          label={`Узор ${id}`}
          selected={choice.kind === 'pattern' && choice.id === id}
          onPress={() => selectPattern(scheme, id)}
        />
      ))}
      {photo ? (
        <WallpaperTile
          scheme={scheme}
          choice={{ kind: 'photo', uri: photo }}
          label="Своё фото"
          selected={choice.kind === 'photo'}
          onPress={() => selectPhoto(scheme)}
        />
      ) : null}
      <WallpaperTile
        scheme={scheme}
        choice={{ kind: 'color', ...(color ?? DEFAULT_WALLPAPER_COLOR) }}
        label="Свой цвет"
        selected={choice.kind === 'color'}
        icon={choice.kind === 'color' ? undefined : 'droplet'}
        onPress={() => setColorSheetOpen(true)}
      />
      <WallpaperColorSheet
        visible={isColorSheetOpen}
        scheme={scheme}
        initial={color}
        onClose={() => setColorSheetOpen(false)}
        onApply={(chosen) => {
          selectColor(scheme, chosen);
          setColorSheetOpen(false);
        }}
      />
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  tabs: { marginBottom: 12, paddingHorizontal: 6 },
  tab: { flex: 1, paddingHorizontal: 8, paddingVertical: 5 },
  tiles: { flexDirection: 'row', flexWrap: 'wrap', columnGap: '3.5%', rowGap: 14, padding: 14 },
  hint: { marginTop: 8, marginHorizontal: 4, color: colors.textSecondary, fontSize: 13, lineHeight: 18 },
}));
