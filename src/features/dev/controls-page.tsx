import type { ReactNode } from 'react';
import { ScrollView, StyleSheet, Text, View } from 'react-native';
import { type ThemeMode, useThemeStore } from '@/store/theme-store';
import { BottomNavScrim } from '@/ui/bottom-sheet';
import {
  PillTab,
  PillTabsGroup,
  PillTabsScroller,
  pillTabsRowStyle,
  pillTabsScrollStyle,
} from '@/ui/pill-tabs';
import { TabScreenHeader } from '@/ui/screen-header';
import { makeStyles } from '@/ui/theme/make-styles';
import { COLOR_THEMES } from '@/ui/theme/palettes';
import { AvatarSamples, HeaderSamples, LoadingSamples, PersonSamples } from './display-samples';
import { GallerySamples } from './gallery-samples';
import {
  ButtonSamples,
  CardSamples,
  PageSamples,
  PillSamples,
  ReorderSamples,
  WheelSamples,
} from './input-samples';
import { MediaSamples } from './media-samples';
import { OverlaySamples } from './overlay-samples';
import { PaletteSamples, WallpaperSamples } from './theme-samples';

const SECTIONS: Record<string, () => ReactNode> = {
  'Обои и пузыри': WallpaperSamples,
  Заголовки: HeaderSamples,
  Аватары: AvatarSamples,
  Люди: PersonSamples,
  'Карточки и поля': CardSamples,
  'Кнопки и переключатели': ButtonSamples,
  Вкладки: PillSamples,
  Страницы: PageSamples,
  Барабаны: WheelSamples,
  Порядок: ReorderSamples,
  Ожидание: LoadingSamples,
  'Файлы в сообщениях': MediaSamples,
  'Фото с устройства': GallerySamples,
  'Поверх экрана': OverlaySamples,
  Палитра: PaletteSamples,
};

const MODES: Record<ThemeMode, string> = { light: 'Светлая', dark: 'Тёмная', system: 'Как в системе' };

/** Shows most shared controls in their states, for checking changes to them. */
export function ControlsPage() {
  const styles = useStyles();
  return (
    <View style={styles.page}>
      <TabScreenHeader title="Элементы" />
      <ThemeChoice />
      <ScrollView contentContainerStyle={styles.sections}>
        {Object.entries(SECTIONS).map(([title, Samples]) => (
          <View key={title} style={styles.section}>
            <Text style={styles.heading} accessibilityRole="header">
              {title}
            </Text>
            <Samples />
          </View>
        ))}
      </ScrollView>
      <BottomNavScrim />
    </View>
  );
}

function ThemeChoice() {
  const { mode, setMode, colorTheme, setColorTheme } = useThemeStore();
  return (
    <View>
      <PillTabsScroller style={pillTabsScrollStyle} contentContainerStyle={pillTabsRowStyle}>
        <PillTabsGroup>
          {Object.entries(MODES).map(([id, label], index) => (
            <PillTab
              key={id}
              index={index}
              label={label}
              active={mode === id}
              onPress={() => setMode(id as ThemeMode)}
            />
          ))}
        </PillTabsGroup>
      </PillTabsScroller>
      <PillTabsScroller style={pillTabsScrollStyle} contentContainerStyle={pillTabsRowStyle}>
        <PillTabsGroup>
          {COLOR_THEMES.map(({ id, label }, index) => (
            <PillTab
              key={id}
              index={index}
              label={label}
              active={colorTheme === id}
              onPress={() => setColorTheme(id)}
            />
          ))}
        </PillTabsGroup>
      </PillTabsScroller>
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  page: { flex: 1, backgroundColor: colors.background },
  sections: { width: '100%', maxWidth: 760, alignSelf: 'center', gap: 28, padding: 16, paddingBottom: 80 },
  section: { gap: 12 },
  heading: {
    color: colors.textSecondary,
    fontSize: 13,
    fontWeight: '600',
    paddingBottom: 6,
    borderBottomWidth: StyleSheet.hairlineWidth,
    borderBottomColor: colors.border,
  },
}));
