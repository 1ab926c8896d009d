import Feather from '@expo/vector-icons/Feather';
import { useState } from 'react';
import { Pressable, Text, TextInput, View } from 'react-native';
import { type ThemeScheme, useThemeStore, type WallpaperColor } from '@/store/theme-store';
import { pressFade } from '@/ui/press-fill';
import { Sheet, SheetForm } from '@/ui/sheet';
import { makeStyles } from '@/ui/theme/make-styles';
import { paletteFor, useTheme } from '@/ui/theme/use-theme';
import { ChatWallpaper } from '@/ui/theme/wallpaper';
import { HueBar, SaturationValueArea, Swatch } from './color-controls';
import { type HsvColor, hexToHsv, hsvToHex, normalizeHex } from './hsv';
import { PREVIEW_ZOOM, PreviewBars } from './preview-bars';

export const DEFAULT_WALLPAPER_COLOR: WallpaperColor = { color: '#636bee', color2: null };

const DEFAULTS: Record<ThemeScheme, { color: string; color2: string }> = {
  dark: { color: DEFAULT_WALLPAPER_COLOR.color, color2: '#2e3a8c' },
  light: { color: '#b9d98a', color2: '#7fb98a' },
};

interface WallpaperColorSheetProps {
  visible: boolean;
  scheme: ThemeScheme;
  initial: WallpaperColor | null;
  onClose(): void;
  /** The caller closes the sheet. */
  onApply(color: WallpaperColor): void;
}

/** Lets the user mix a colour, or two for a gradient. Each opening starts with `initial`. */
export function WallpaperColorSheet({ visible, onClose, ...mixer }: WallpaperColorSheetProps) {
  const styles = useStyles();
  return (
    <Sheet label="Свой цвет" header={null} visible={visible} onClosed={onClose} style={styles.sheet}>
      <SheetForm>
        <Mixer {...mixer} onClose={onClose} />
      </SheetForm>
    </Sheet>
  );
}

type MixerProps = Omit<WallpaperColorSheetProps, 'visible'>;

function useMixer({ scheme, initial }: MixerProps) {
  const [isGradient, setGradient] = useState(Boolean(initial?.color2));
  const [activeSwatch, setActiveSwatch] = useState<0 | 1>(0);
  const [colors, setColors] = useState<[HsvColor, HsvColor]>(() => [
    hexToHsv(initial?.color ?? DEFAULTS[scheme].color),
    hexToHsv(initial?.color2 ?? DEFAULTS[scheme].color2),
  ]);
  const hexes = [hsvToHex(colors[0]), hsvToHex(colors[1])] as const;
  /** Text as typed, until the field loses focus or something else changes the colour. */
  const [typedHex, setTypedHex] = useState<string | null>(null);
  const hex = hexes[activeSwatch];

  const select = (swatch: 0 | 1) => {
    setActiveSwatch(swatch);
    setTypedHex(null);
  };
  const change = (color: HsvColor) => {
    setColors(activeSwatch === 0 ? [color, colors[1]] : [colors[0], color]);
    setTypedHex(null);
  };
  return {
    isGradient,
    activeSwatch,
    select,
    hexes,
    change,
    hsv: colors[activeSwatch],
    fieldText: typedHex ?? hex.toUpperCase(),
    typeHex(text: string) {
      const newHex = normalizeHex(text);
      if (newHex && newHex !== hex) change(hexToHsv(newHex));
      setTypedHex(text); // three digits are already a colour, but more may follow
    },
    leaveField: () => setTypedHex(null),
    toggleGradient() {
      setGradient(!isGradient);
      select(0);
    },
    result: { color: hexes[0], color2: isGradient ? hexes[1] : null },
  };
}

function Mixer(props: MixerProps) {
  const { scheme, onClose, onApply } = props;
  const styles = useStyles();
  const { colors, scheme: activeScheme } = useTheme();
  const colorTheme = useThemeStore((state) => state.colorTheme);
  const palette = paletteFor(scheme, colorTheme);
  const mixer = useMixer(props);
  return (
    <View style={styles.mixer}>
      <View style={styles.preview}>
        <ChatWallpaper scheme={scheme} choice={{ kind: 'color', ...mixer.result }} zoom={PREVIEW_ZOOM} />
        <PreviewBars palette={palette} height={22} otherWidth={0.55} ownWidth={0.45} />
      </View>
      <Pressable
        accessibilityRole="checkbox"
        aria-checked={mixer.isGradient}
        style={styles.checkRow}
        onPress={mixer.toggleGradient}
      >
        <View style={[styles.box, mixer.isGradient && styles.checkedBox]}>
          {mixer.isGradient ? <Feather name="check" size={14} color={colors.onAccent} /> : null}
        </View>
        <Text style={styles.checkText}>Градиент</Text>
      </Pressable>
      <View style={styles.hexRow}>
        <TextInput
          accessibilityLabel="Цвет"
          style={styles.field}
          value={mixer.fieldText}
          onChangeText={mixer.typeHex}
          onBlur={mixer.leaveField}
          maxLength={7}
          autoCapitalize="characters"
          autoCorrect={false}
          placeholder="#RRGGBB"
          placeholderTextColor={colors.textSecondary}
          selectionColor={colors.accent}
          keyboardAppearance={activeScheme}
        />
        <Swatch
          label="Первый цвет"
          color={mixer.hexes[0]}
          selected={mixer.activeSwatch === 0}
          onPress={() => mixer.select(0)}
        />
        {mixer.isGradient ? (
          <Swatch
            label="Второй цвет"
            color={mixer.hexes[1]}
            selected={mixer.activeSwatch === 1}
            onPress={() => mixer.select(1)}
          />
        ) : null}
      </View>
      <SaturationValueArea hsv={mixer.hsv} onChange={mixer.change} />
      <HueBar hsv={mixer.hsv} onChange={mixer.change} />
      <View style={styles.buttons}>
        <Pressable
          accessibilityRole="button"
          style={pressFade([styles.button, styles.cancel])}
          onPress={onClose}
        >
          <Text style={styles.cancelText}>Отмена</Text>
        </Pressable>
        <Pressable
          accessibilityRole="button"
          style={pressFade([styles.button, styles.apply])}
          onPress={() => onApply(mixer.result)}
        >
          <Text style={styles.applyText}>Применить</Text>
        </Pressable>
      </View>
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  sheet: { backgroundColor: colors.surface },
  mixer: { gap: 14 },
  preview: { height: 110, overflow: 'hidden', borderWidth: 1, borderColor: colors.border, borderRadius: 14 },
  checkRow: { flexDirection: 'row', alignItems: 'center', gap: 10 },
  box: {
    width: 22,
    height: 22,
    alignItems: 'center',
    justifyContent: 'center',
    borderWidth: 2,
    borderColor: colors.border,
    borderRadius: 6,
  },
  checkedBox: { borderColor: colors.accent, backgroundColor: colors.accent },
  checkText: { color: colors.text, fontSize: 15 },
  hexRow: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  field: {
    flex: 1,
    minWidth: 0,
    height: 42,
    paddingHorizontal: 12,
    borderRadius: 10,
    backgroundColor: colors.fillSubtle,
    color: colors.text,
    fontSize: 16,
  },
  buttons: { flexDirection: 'row', gap: 10 },
  button: { flex: 1, minHeight: 46, alignItems: 'center', justifyContent: 'center', borderRadius: 12 },
  cancel: { borderWidth: 1, borderColor: colors.border },
  cancelText: { color: colors.text, fontSize: 16 },
  apply: { backgroundColor: colors.accent },
  applyText: { color: colors.onAccent, fontSize: 16, fontWeight: '600' },
}));
