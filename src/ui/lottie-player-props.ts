/** On phones the address of a file, in browsers its content. */
export type LottieAnimation = string | Blob;

/** The player fills its parent, and is fitted into it. */
export interface LottiePlayerProps {
  animation: LottieAnimation;
  playing: boolean;
  /** Otherwise it plays once and stays as it ends. */
  loop: boolean;
  /** What it shows while it does not play, from 0, the beginning, to 1, the end. */
  progress: number;
  /** Its first picture stands. */
  onLoad: () => void;
  onError: () => void;
}
