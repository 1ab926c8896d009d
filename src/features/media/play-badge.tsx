import type { ReactNode } from 'react';
import Svg, { Circle, G, Path, Rect } from 'react-native-svg';

type BadgeIcon = 'play' | 'pause' | 'arrow-down' | 'x';

const STROKE = {
  stroke: '#FFFFFF',
  strokeWidth: 2,
  strokeLinecap: 'round',
  strokeLinejoin: 'round',
} as const;

const GLYPHS: Record<BadgeIcon, ReactNode> = {
  play: <Path d="M6 3L20 12L6 21Z" fill="#FFFFFF" {...STROKE} />,
  pause: (
    <>
      <Rect x={6} y={4} width={4} height={16} rx={1.5} fill="#FFFFFF" />
      <Rect x={14} y={4} width={4} height={16} rx={1.5} fill="#FFFFFF" />
    </>
  ),
  'arrow-down': <Path d="M12 5V19M19 12L12 19L5 12" fill="none" {...STROKE} />,
  x: <Path d="M5 5L19 19M19 5L5 19" fill="none" {...STROKE} />,
};

export function MediaPlayBadge({ icon = 'play', size = 46 }: { icon?: BadgeIcon; size?: number }) {
  return (
    <Svg aria-hidden width={size} height={size} viewBox="0 0 48 48">
      <Circle cx={24} cy={24} r={24} fill="#000000" fillOpacity={0.55} />
      <G transform="translate(12 12)">{GLYPHS[icon]}</G>
    </Svg>
  );
}
