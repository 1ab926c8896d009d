import type { StyleProp, ViewStyle } from 'react-native';

export interface AnimatedImageProps {
  /** A URL, or an image bundled with the app. */
  source: string | number;
  /** Otherwise it displays its first frame. */
  playing: boolean;
  /** Each new number restarts it. */
  run?: number;
  /** Read by screen readers. */
  label?: string;
  /** The image is fitted into this box. */
  style: StyleProp<ViewStyle>;
  fadeMs?: number;
  onLoad?: () => void;
  onError?: () => void;
}
