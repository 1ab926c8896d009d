export const BAR_WIDTH = 3;
const GAP = 2;
const MIN_BARS = 12;
const MAX_BARS = 160;
/** If the bars differ by less than this, they are not stretched. */
const MIN_SPAN = 0.02;
const MIN_BAR_HEIGHT = 0.12;

/**
 * Returns the heights of as many bars as fit, from 0 to 1. Each bar shows the peak of its section. All are
 * stretched to make the difference between loud and quiet parts visible.
 */
export function resampleWaveform(waveform: readonly number[], width: number): number[] {
  const count = Math.max(MIN_BARS, Math.min(MAX_BARS, Math.floor((width + GAP) / (BAR_WIDTH + GAP))));
  const bars = Array.from({ length: count }, (_, bar) => {
    const from = Math.floor((bar * waveform.length) / count);
    const to = Math.max(from + 1, Math.floor(((bar + 1) * waveform.length) / count));
    return Math.max(0, ...waveform.slice(from, to));
  });
  const lowest = Math.min(...bars);
  const span = Math.max(...bars) - lowest;
  if (span < MIN_SPAN) return bars;
  return bars.map((bar) => MIN_BAR_HEIGHT + ((bar - lowest) / span) * (1 - MIN_BAR_HEIGHT));
}
