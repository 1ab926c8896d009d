import type { ComponentProps } from 'react';
import { Pressable, StyleSheet, View } from 'react-native';
import { IconButton } from '@/ui/icon-button';
import { MaterialCommunityIcons } from '@/ui/icon-sets';
import { pressFade } from '@/ui/press-fill';
import { type Brush, PALETTE } from './brush';

interface ToolButtonProps {
  icon: ComponentProps<typeof MaterialCommunityIcons>['name'];
  label: string;
  active?: boolean;
  disabled?: boolean;
  onPress(): void;
}

function ToolButton({ icon, label, active = false, disabled, onPress }: ToolButtonProps) {
  return (
    <Pressable
      style={pressFade([styles.button, active && styles.active])}
      disabled={disabled}
      onPress={onPress}
      accessibilityRole="button"
      accessibilityLabel={label}
      accessibilityState={{ selected: active, disabled }}
    >
      <MaterialCommunityIcons name={icon} size={22} color={active ? '#000000' : '#FFFFFF'} />
    </Pressable>
  );
}

interface ToolbarProps {
  brush: Brush;
  canCrop: boolean;
  onCrop(): void;
}

/** The tools, or the colour palette in their place. */
export function Toolbar({ brush, canCrop, onCrop }: ToolbarProps) {
  const { tool, setTool, color, isPaletteOpen, setPaletteOpen } = brush;
  if (isPaletteOpen) return <PaletteRow brush={brush} />;
  return (
    <View style={styles.row}>
      <ToolButton icon="crop-rotate" label="Обрезать" disabled={!canCrop} onPress={onCrop} />
      <ToolButton icon="pencil" label="Кисть" active={tool === 'pen'} onPress={() => setTool('pen')} />
      <ToolButton
        icon="arrow-top-right"
        label="Стрелка"
        active={tool === 'arrow'}
        onPress={() => setTool('arrow')}
      />
      <ToolButton icon="blur" label="Размытие" active={tool === 'blur'} onPress={() => setTool('blur')} />
      <Pressable
        style={pressFade(styles.button)}
        onPress={() => setPaletteOpen(true)}
        accessibilityRole="button"
        accessibilityLabel="Цвет"
      >
        <View style={[styles.ring, { borderColor: color }]}>
          <View style={[styles.dot, { backgroundColor: color }]} />
        </View>
      </Pressable>
    </View>
  );
}

function PaletteRow({ brush: { color, chooseColor, setPaletteOpen } }: { brush: Brush }) {
  return (
    <View style={styles.row}>
      <IconButton
        icon="chevron-left"
        size={24}
        color="#FFFFFF"
        style={styles.back}
        onPress={() => setPaletteOpen(false)}
        label="Назад к инструментам"
      />
      {Object.entries(PALETTE).map(([swatch, name]) => (
        <Pressable
          key={swatch}
          style={pressFade([
            styles.swatch,
            { backgroundColor: swatch },
            swatch === color && styles.chosenSwatch,
          ])}
          onPress={() => chooseColor(swatch)}
          hitSlop={6}
          accessibilityRole="button"
          accessibilityLabel={name}
          accessibilityState={{ selected: swatch === color }}
        />
      ))}
    </View>
  );
}

const styles = StyleSheet.create({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    alignSelf: 'center',
    width: '100%',
    maxWidth: 420,
    height: 52,
    paddingHorizontal: 4,
    borderRadius: 26,
    backgroundColor: 'rgba(255,255,255,0.12)',
  },
  button: { width: 44, height: 44, alignItems: 'center', justifyContent: 'center', borderRadius: 22 },
  active: { backgroundColor: '#FFFFFF' },
  ring: {
    width: 28,
    height: 28,
    alignItems: 'center',
    justifyContent: 'center',
    borderWidth: 3,
    borderRadius: 14,
  },
  dot: { width: 16, height: 16, borderRadius: 8 },
  back: { width: 32, height: 44, alignItems: 'center', justifyContent: 'center' },
  swatch: { width: 26, height: 26, borderWidth: 1, borderColor: 'rgba(255,255,255,0.5)', borderRadius: 13 },
  chosenSwatch: { borderWidth: 3, borderColor: '#FFFFFF' },
});
