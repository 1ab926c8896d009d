import { useState } from 'react';
import { Modal } from 'react-native';
import { GestureHandlerRootView } from 'react-native-gesture-handler';
import { Cover, useCloseOnLeave } from './cover';
import { hapticTap } from './haptics';
import type { ModalWindowProps } from './modal-window-props';
import { TopLayerOutlet } from './top-layer';
import { createLayers, WindowLayersContext } from './window-layers';

/** A window above everything that is open, up to the edges of the screen. */
export function ModalWindow(props: ModalWindowProps) {
  const { label, visible = true, animationType, opaque, onRequestClose, onShow, children } = props;
  const [layers] = useState(createLayers);
  // A phone reports its back button only to the topmost window.
  const leave = () => {
    hapticTap();
    (layers.getTopHandler() ?? onRequestClose)();
  };
  useCloseOnLeave(visible && !opaque, onRequestClose);
  return (
    <Modal
      visible={visible}
      animationType={animationType}
      onShow={onShow}
      transparent={!opaque}
      statusBarTranslucent
      navigationBarTranslucent
      accessibilityLabel={label ?? undefined}
      onRequestClose={leave}
    >
      <WindowLayersContext value={layers}>
        <GestureHandlerRootView>
          <TopLayerOutlet />
          {opaque ? <Cover>{children}</Cover> : children}
        </GestureHandlerRootView>
      </WindowLayersContext>
    </Modal>
  );
}
