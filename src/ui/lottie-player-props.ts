/** The URI of a file on phones, its content in browsers. */
export type LottieAnimation = string | Blob;

/** The player fills its parent, and the animation is fitted into it. */
export interface LottiePlayerProps {
  animation: LottieAnimation;
  playing: boolean;
  /** Otherwise it plays once and stops at the last frame. */
  loop: boolean;
  /** The frame displayed while it is not playing, from 0 for the first to 1 for the last. */
  progress: number;
  /** Called once the first frame is displayed. */
  onLoad: () => void;
  onError: () => void;
}
