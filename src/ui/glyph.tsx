import Feather from '@expo/vector-icons/Feather';
import type { ComponentType } from 'react';
import type { GlyphName } from './glyphs';

/** A line icon, or our own drawing if there is none. */
export type Icon = GlyphName | ComponentType<{ size: number; color: string }>;

export function Glyph({ icon: IconComponent, size, color }: { icon: Icon; size: number; color: string }) {
  if (typeof IconComponent === 'string') return <Feather name={IconComponent} size={size} color={color} />;
  return <IconComponent size={size} color={color} />;
}
