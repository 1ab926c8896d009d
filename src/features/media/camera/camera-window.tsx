import type { ReactNode } from 'react';
import { Modal, type StyleProp, type ViewStyle } from 'react-native';
import { GestureHandlerRootView } from 'react-native-gesture-handler';
import { appAlert } from '@/store/alert-store';
import { passBackPress, useBackPress } from '@/ui/back-press';

interface CameraWindowProps {
  style?: StyleProp<ViewStyle>;
  /** By the way back. */
  onLeave(): void;
  children: ReactNode;
}

/** Fills the whole window. Layers inside may take the way back for themselves. */
export function CameraWindow({ style, onLeave, children }: CameraWindowProps) {
  return (
    <Modal animationType="slide" statusBarTranslucent navigationBarTranslucent onRequestClose={passBackPress}>
      <GestureHandlerRootView style={style} accessibilityViewIsModal>
        <WayBack onLeave={onLeave} />
        {children}
      </GestureHandlerRootView>
    </Modal>
  );
}

/** Inside the window: a browser's key goes by the windows that are open when its layer appears. */
function WayBack({ onLeave }: Pick<CameraWindowProps, 'onLeave'>) {
  useBackPress(true, onLeave);
  return null;
}

export const tellCameraError = ({ message }: Error) => appAlert('Ошибка камеры', message);
