import { type ComponentRef, type RefObject, useContext, useEffect, useEffectEvent } from 'react';
import { BackHandler, DeviceEventEmitter, type View } from 'react-native';
import { useFreezeLayout } from './freeze-layout';
import { hapticTap } from './haptics';
import { WindowLayersContext } from './window-layers';

// `BackHandler` would not report a press that another listener has handled.
DeviceEventEmitter.addListener('hardwareBackPress', hapticTap);

/**
 * While active, going back (a phone's back button, Escape in browsers) only calls `onBack`. The window also
 * keeps its layout, as the screen with the open layer may not exist in the other one.
 */
export function useBackPress(active: boolean, onBack: () => void) {
  useFreezeLayout(active);
  const handle = useEffectEvent(onBack);
  const layers = useContext(WindowLayersContext);
  useEffect(() => {
    if (!active) return;
    if (layers) return layers.add(() => handle());
    const subscription = BackHandler.addEventListener('hardwareBackPress', () => {
      handle();
      return true;
    });
    return () => subscription.remove();
  }, [active, layers]);
}

/**
 * For browsers only: callers handle a phone's back button in another way. The window keeps its layout as with
 * `useBackPress`, unless `keepsLayout` is false.
 */
export function useEscapeKey(_active: boolean, _onEscape: () => void, _keepsLayout?: boolean) {}

/**
 * Moves the keyboard focus into a layer while it is open, and back afterwards. `openerId` finds the element
 * that opened it if that was recreated in the meantime.
 */
export function useLayerFocus(_layer: RefObject<ComponentRef<typeof View> | null>, _openerId?: string) {}

/** Keeps Tab inside a layer. With `withArrows`, the arrow keys also cycle through its buttons. */
export function useFocusTrap(_layer: RefObject<ComponentRef<typeof View> | null>, _withArrows: boolean) {}
