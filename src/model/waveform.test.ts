import { expect, test } from 'vitest';
import { buildWaveformFromMeteringSamples, fallbackWaveformHeights } from './waveform';

const rounded = (bars: number[]) => bars.map((bar) => Number(bar.toFixed(4)));

test.each([
  [[], 2, [0.08, 0.08]],
  [[-20], 2, [0.5, 0.5]],
  [[-55, -5], 4, [0.08, 0.08, 1, 1]],
  [[-60, -30, 0, Number.NaN], 4, [0.08, 0.54, 1, 0.08]],
  [[-55, -55, -5, -55, -5], 2, [0.08, 1]],
])('levels %j are converted to %d bars', (samples, barCount, bars) => {
  expect(rounded(buildWaveformFromMeteringSamples(samples, barCount))).toEqual(bars);
});

test('audio without levels looks the same on every device', () => {
  const bars = [0.9925, 0.4, 0.94, 0.52, 0.34, 0.34, 0.79, 0.91];
  expect(rounded(fallbackWaveformHeights('abc', 8))).toEqual(bars);
  expect(rounded(fallbackWaveformHeights('', 1))).toEqual([0.5875]);
});
