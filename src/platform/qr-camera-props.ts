import type { StyleProp, ViewStyle } from 'react-native';

export interface QrCameraProps {
  style?: StyleProp<ViewStyle>;
  /** Reports whether the camera can be used, and every change. */
  onAccessChange(granted: boolean): void;
  /** Called for every frame with a code in it, many times a second. */
  onRead(text: string): void;
}
