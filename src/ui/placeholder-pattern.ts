interface PatternBlob {
  backgroundColor: string;
  width: `${number}%`;
  height: `${number}%`;
  left: `${number}%`;
  top: `${number}%`;
  opacity: number;
}

export interface PlaceholderPattern {
  baseColor: string;
  blobs: PatternBlob[];
}

/** Returns soft dark colours that are always the same for a seed, and differ between neighbours. */
export function placeholderPattern(seed: string): PlaceholderPattern {
  let state = fnv1a(seed);
  /** A linear congruential generator: returns a number from 0 up to 1. */
  const nextRandom = () => {
    state = (Math.imul(1664525, state) + 1013904223) >>> 0;
    return state / 2 ** 32;
  };
  const hue = Math.floor(nextRandom() * 360);
  const blobs = [1, 2, 3].map((number): PatternBlob => {
    const blobHue = (hue + 55 * number + Math.floor(nextRandom() * 40)) % 360;
    const size = 60 + nextRandom() * 55;
    const lightness = 20 + Math.floor(nextRandom() * 14);
    const left = -15 + nextRandom() * 75;
    const top = -15 + nextRandom() * 75;
    return {
      backgroundColor: `hsl(${blobHue}, 12%, ${lightness}%)`,
      width: `${size}%`,
      height: `${size}%`,
      left: `${left}%`,
      top: `${top}%`,
      opacity: 0.55 + nextRandom() * 0.3,
    };
  });
  return { baseColor: `hsl(${hue}, 10%, 13%)`, blobs };
}

/** Hashes the text's UTF-16 units. */
function fnv1a(text: string): number {
  let hash = 2166136261;
  for (let index = 0; index < text.length; index++) {
    hash = Math.imul(hash ^ text.charCodeAt(index), 16777619);
  }
  return hash >>> 0;
}
