import { useId } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import Svg, { Defs, LinearGradient, Path, Stop } from 'react-native-svg';
import { useTheme } from '@/ui/theme/use-theme';

/** The logo is the first letter of the name; the rest follows as text. */
export function BrandLockup() {
  const { isDark } = useTheme();
  const color = isDark ? '#FFFFFF' : '#000916';
  return (
    <View accessible accessibilityRole="image" accessibilityLabel="Kestrup" style={styles.row}>
      <LetterMark />
      <View style={styles.words}>
        <Text style={[styles.name, { color }]} allowFontScaling={false}>
          estrup
        </Text>
        <Text style={[styles.russianName, { color }]} allowFontScaling={false}>
          кеструп
        </Text>
      </View>
    </View>
  );
}

/** A "K" whose lower arm is the tail of a speech bubble. */
function LetterMark() {
  // Unique per instance: a hidden screen may have the same logo, and a hidden gradient paints nothing.
  const gradient = useId();
  return (
    <Svg width={70} height={44} viewBox="0 0 70 44">
      <Defs>
        <LinearGradient id={gradient} gradientUnits="userSpaceOnUse" x1="20" y1="0" x2="56" y2="44">
          <Stop offset="0" stopColor="#5B8CFF" />
          <Stop offset="1" stopColor="#7A5CF0" />
        </LinearGradient>
      </Defs>
      <Path d="M24 4.5v35" stroke={`url(#${gradient})`} strokeWidth={9} strokeLinecap="round" />
      <Path
        d="M53 5c-5 9-13 15-25 17 12 1 20 7 27 17"
        fill="none"
        stroke={`url(#${gradient})`}
        strokeWidth={9}
        strokeLinecap="round"
        strokeLinejoin="round"
      />
    </Svg>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', marginLeft: -20 }, // offsets the space left of the letter
  words: { marginLeft: -8 },
  name: { fontSize: 34, lineHeight: 36, fontWeight: '800', letterSpacing: -0.7 },
  russianName: { marginLeft: 1, fontSize: 20, lineHeight: 22, fontWeight: '800', letterSpacing: -0.2 },
});
