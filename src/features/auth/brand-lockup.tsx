import { View } from 'react-native';
import Svg, { Defs, LinearGradient, Path, Stop, Text as SvgText } from 'react-native-svg';
import { useTheme } from '@/ui/theme/use-theme';

/** The picture is the name's first letter; the wordmark tucks against it. */
export function BrandLockup() {
  const { isDark } = useTheme();
  const ink = isDark ? '#FFFFFF' : '#000916';
  return (
    <View
      accessible
      accessibilityRole="image"
      accessibilityLabel="Kestrup"
      style={{ flexDirection: 'row', alignItems: 'center' }}
    >
      <LetterMark />
      <Svg width={96} height={60} style={{ marginLeft: -14 }}>
        <SvgText x={0} y={32} fill={ink} fontSize={34} fontWeight="800" letterSpacing={-0.7}>
          estrup
        </SvgText>
        <SvgText x={1} y={54} fill={ink} fontSize={20} fontWeight="800" letterSpacing={-0.2}>
          кеструп
        </SvgText>
      </Svg>
    </View>
  );
}

/** A "K" whose lower arm is the tail of a speech bubble. */
function LetterMark() {
  return (
    <Svg width={70} height={44} viewBox="0 0 70 44">
      <Defs>
        <LinearGradient id="letter" gradientUnits="userSpaceOnUse" x1="20" y1="0" x2="56" y2="44">
          <Stop offset="0" stopColor="#5B8CFF" />
          <Stop offset="1" stopColor="#7A5CF0" />
        </LinearGradient>
      </Defs>
      <Path d="M24 4v36" stroke="url(#letter)" strokeWidth={9} strokeLinecap="round" />
      <Path
        d="M53 5c-5 9-13 15-25 17 12 1 20 7 27 17"
        fill="none"
        stroke="url(#letter)"
        strokeWidth={9}
        strokeLinecap="round"
        strokeLinejoin="round"
      />
    </Svg>
  );
}
