/** Heights of the bars that represent audio, as fractions of the full height. */
export type Waveform = number[];

export const WAVEFORM_BAR_COUNT = 32;

const QUIETEST_DB = -55;
const LOUDEST_DB = -5;
const MIN_HEIGHT = 0.08;
/** With less difference between loud and quiet, all bars have half the height. */
const MIN_RANGE = 0.02;

const scaleAbove = (floor: number, ratio: number) => floor + ratio * (1 - floor);

function getBarHeight(db: number): number {
  if (!Number.isFinite(db)) return MIN_HEIGHT;
  const clamped = Math.min(LOUDEST_DB, Math.max(QUIETEST_DB, db));
  return scaleAbove(MIN_HEIGHT, (clamped - QUIETEST_DB) / (LOUDEST_DB - QUIETEST_DB));
}

/** Converts the levels of a recording, in decibels: the quietest bar is low, the loudest one full. */
export function buildWaveformFromMeteringSamples(samples: number[], barCount = WAVEFORM_BAR_COUNT): Waveform {
  if (samples.length === 0) return Array<number>(barCount).fill(MIN_HEIGHT);
  const heights = samples.map(getBarHeight);
  const bars = Array.from({ length: barCount }, (_, index) => {
    const start = Math.floor((index * heights.length) / barCount);
    const end = Math.max(start + 1, Math.floor(((index + 1) * heights.length) / barCount));
    return heights.slice(start, end).reduce((sum, height) => sum + height, 0) / (end - start);
  });
  const lowest = Math.min(...bars);
  const range = Math.max(...bars) - lowest;
  if (range < MIN_RANGE) return Array<number>(barCount).fill(0.5);
  return bars.map((bar) => scaleAbove(MIN_HEIGHT, (bar - lowest) / range));
}

/** For audio without levels: returns the same bars for the same seed on every device. */
export function fallbackWaveformHeights(seed: string, barCount = WAVEFORM_BAR_COUNT): Waveform {
  let state = 0;
  for (let index = 0; index < seed.length; index++) state = (state * 31 + seed.charCodeAt(index)) | 0;
  return Array.from({ length: barCount }, () => {
    // Rounded as a floating-point number before it wraps: `Math.imul` would produce other bars.
    state = (state * 1103515245 + 12345) | 0;
    return scaleAbove(0.25, (Math.abs(state) % 100) / 100);
  });
}
