import type { ReactNode } from 'react';
import type { StyleProp, ViewStyle } from 'react-native';
import { GestureHandlerRootView } from 'react-native-gesture-handler';
import { appAlert } from '@/store/alert-store';
import { ModalWindow } from '@/ui/modal-window';

interface CameraWindowProps {
  style?: StyleProp<ViewStyle>;
  /** By the way back. */
  onLeave(): void;
  children: ReactNode;
}

/** Fills the whole window. Layers inside may take the way back for themselves. */
export function CameraWindow({ style, onLeave, children }: CameraWindowProps) {
  return (
    <ModalWindow opaque animationType="slide" onRequestClose={onLeave}>
      <GestureHandlerRootView style={style} accessibilityViewIsModal>
        {children}
      </GestureHandlerRootView>
    </ModalWindow>
  );
}

export const tellCameraError = ({ message }: Error) => appAlert('Ошибка камеры', message);
