import type { StyleProp, ViewStyle } from 'react-native';

export interface MovingPictureProps {
  /** An address, or a picture that came with the app. */
  source: string | number;
  /** Otherwise it rests at its first frame. */
  playing: boolean;
  /** Each new number plays it from the beginning. */
  run?: number;
  /** Read aloud in its place. */
  label?: string;
  /** The picture is fitted into this box. */
  style: StyleProp<ViewStyle>;
  fadeMs?: number;
  onLoad?: () => void;
  onError?: () => void;
}
