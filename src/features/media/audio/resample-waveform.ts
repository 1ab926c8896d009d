export const BAR_WIDTH = 3;
const GAP = 2;
const FEWEST = 12;
const MOST = 160;
const FLAT_BELOW = 0.02;
const FLOOR = 0.12;

/**
 * Returns as many bars as fit, from 0 to 1. Each is the peak of its section, and all are stretched to make
 * loud and quiet parts differ.
 */
export function resampleWaveform(waveform: readonly number[], width: number): number[] {
  const count = Math.max(FEWEST, Math.min(MOST, Math.floor((width + GAP) / (BAR_WIDTH + GAP))));
  const bars = Array.from({ length: count }, (_, bar) => {
    const from = Math.floor((bar * waveform.length) / count);
    const to = Math.max(from + 1, Math.floor(((bar + 1) * waveform.length) / count));
    return Math.max(0, ...waveform.slice(from, to));
  });
  const lowest = Math.min(...bars);
  const span = Math.max(...bars) - lowest;
  if (span < FLAT_BELOW) return bars;
  return bars.map((bar) => FLOOR + ((bar - lowest) / span) * (1 - FLOOR));
}
