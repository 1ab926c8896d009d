import Feather from '@expo/vector-icons/Feather';
import type { ComponentType } from 'react';
import type { GlyphName } from './glyphs';

/** A line icon, or our own drawing if there is none. */
export type Icon = GlyphName | ComponentType<{ size: number; color: string }>;

export function Glyph({ icon: Drawing, size, color }: { icon: Icon; size: number; color: string }) {
  if (typeof Drawing === 'string') return <Feather name={Drawing} size={size} color={color} />;
  return <Drawing size={size} color={color} />;
}
