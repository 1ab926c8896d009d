import { useState } from 'react';
import type { EditStroke } from '@/model/types/media';

export const PALETTE: Record<string, string> = {
  '#FF3B30': 'Красный',
  '#FF9500': 'Оранжевый',
  '#FFCC00': 'Жёлтый',
  '#34C759': 'Зелёный',
  '#5AC8FA': 'Голубой',
  '#007AFF': 'Синий',
  '#AF52DE': 'Фиолетовый',
  '#FFFFFF': 'Белый',
  '#000000': 'Чёрный',
};

/** Range of the brush size, in screen points. */
const MIN_SIZE = 3;
const MAX_SIZE = 44;

export type Brush = ReturnType<typeof useBrush>;

export function useBrush() {
  const [tool, setTool] = useState<EditStroke['tool']>('pen');
  const [color, setColor] = useState('#FF3B30');
  const [isPaletteOpen, setPaletteOpen] = useState(false);
  const [sizeFraction, setSizeFraction] = useState(0.2);
  return {
    tool,
    setTool,
    color,
    chooseColor(newColor: string) {
      setColor(newColor);
      setPaletteOpen(false);
      if (tool === 'blur') setTool('pen'); // blur has no colour
    },
    isPaletteOpen,
    setPaletteOpen,
    sizeFraction,
    setSizeFraction,
    size: MIN_SIZE + (MAX_SIZE - MIN_SIZE) * sizeFraction,
  };
}
