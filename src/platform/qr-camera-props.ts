import type { StyleProp, ViewStyle } from 'react-native';

export interface QrCameraProps {
  style?: StyleProp<ViewStyle>;
  /** Whether the camera may be used; called again when that changes. */
  onAccess(granted: boolean): void;
  /** Called for each picture with a code in it, many times a second. */
  onRead(text: string): void;
}
