import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { BAR_WIDTH, resampleWaveform } from './resample-waveform';

const MIN_BAR_HEIGHT = 3;
const MAX_BAR_HEIGHT = 19;

interface WaveformProps {
  values: readonly number[];
  /** Fraction already played, from 0 to 1. */
  playedFraction: number;
  color: string;
  unplayedColor: string;
}

export function Waveform({ values, playedFraction, color, unplayedColor }: WaveformProps) {
  const [width, setWidth] = useState(0);
  const bars = width > 0 ? resampleWaveform(values, width) : values;
  const playedBars = Math.round(playedFraction * bars.length);
  return (
    <View style={styles.row} onLayout={({ nativeEvent }) => setWidth(nativeEvent.layout.width)}>
      {bars.map((value, index) => (
        <View
          // biome-ignore lint/suspicious/noArrayIndexKey: bars keep their order
          key={index}
          style={[
            styles.bar,
            {
              height: MIN_BAR_HEIGHT + value * (MAX_BAR_HEIGHT - MIN_BAR_HEIGHT),
              backgroundColor: index < playedBars ? color : unplayedColor,
            },
          ]}
        />
      ))}
    </View>
  );
}

const styles = StyleSheet.create({
  row: {
    height: 20,
    flexDirection: 'row',
    alignItems: 'flex-end',
    justifyContent: 'space-between',
    overflow: 'hidden',
  },
  bar: { width: BAR_WIDTH, borderRadius: BAR_WIDTH / 2 },
});
