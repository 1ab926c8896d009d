import type Feather from '@expo/vector-icons/Feather';
import type { ComponentProps } from 'react';
import Svg, { Path } from 'react-native-svg';

/** The name of a line icon, from the set used throughout the app. */
export type GlyphName = ComponentProps<typeof Feather>['name'];

/** The line icons include no robot. */
export function BotGlyph({ size, color }: { size: number; color: string }) {
  return (
    <Svg aria-hidden width={size} height={size} viewBox="0 0 24 24">
      <Path
        fill={color}
        fillRule="evenodd"
        d="M13 6h4a3 3 0 0 1 3 3v8a3 3 0 0 1-3 3H7a3 3 0 0 1-3-3V9a3 3 0 0 1 3-3h4V4.7a1.7 1.7 0 1 1 2 0ZM9 10a1.75 1.75 0 1 0 0 3.5A1.75 1.75 0 0 0 9 10Zm6 0a1.75 1.75 0 1 0 0 3.5A1.75 1.75 0 0 0 15 10Zm-6 5.5V17h6v-1.5ZM1 10.5h2v5H1Zm20 0h2v5h-2Z"
      />
    </Svg>
  );
}

/** Drawn here, so that the sign-in page need not load a second icon font. */
export function QrGlyph({ size, color }: { size: number; color: string }) {
  return (
    <Svg aria-hidden width={size} height={size} viewBox="0 0 24 24">
      <Path
        fill="none"
        stroke={color}
        strokeWidth={1.5}
        strokeLinejoin="round"
        d="M2.25 2.25h8.25v8.25H2.25ZM13.5 2.25h8.25v8.25H13.5ZM2.25 13.5h8.25v8.25H2.25Z"
      />
      <Path
        fill={color}
        d="M4.5 4.5h3.75v3.75H4.5ZM15.75 4.5h3.75v3.75h-3.75ZM4.5 15.75h3.75v3.75H4.5ZM12.75 12.75h3v3h3.75v3.75h3v3h-3v-3h-3.75v-3.75h-3ZM20.25 12.75h2.25V15h-2.25ZM12.75 20.25H15v2.25h-2.25Z"
      />
    </Svg>
  );
}
