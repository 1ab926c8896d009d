import type { ReactNode } from 'react';
import type { StyleProp, ViewStyle } from 'react-native';
import { GestureHandlerRootView } from 'react-native-gesture-handler';
import { appAlert } from '@/store/alert-store';
import { ModalWindow } from '@/ui/modal-window';

interface CameraWindowProps {
  label: string;
  style?: StyleProp<ViewStyle>;
  /** Called when the user goes back. */
  onLeave(): void;
  children: ReactNode;
}

/** Fills the whole window. Layers inside may handle going back themselves. */
export function CameraWindow({ label, style, onLeave, children }: CameraWindowProps) {
  return (
    <ModalWindow label={label} opaque animationType="slide" onRequestClose={onLeave}>
      <GestureHandlerRootView style={style}>{children}</GestureHandlerRootView>
    </ModalWindow>
  );
}

export const alertCameraError = ({ message }: Error) => appAlert('Ошибка камеры', message);
