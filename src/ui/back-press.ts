import { type ComponentRef, type RefObject, useEffect, useEffectEvent } from 'react';
import { BackHandler, DeviceEventEmitter, type View } from 'react-native';
import { hapticTap } from './haptics';

/** While active, the way back (a phone's back button, Escape in browsers) calls `onBack` and nothing else. */
export function useBackPress(active: boolean, onBack: () => void) {
  const handle = useEffectEvent(onBack);
  useEffect(() => {
    if (!active) return;
    const subscription = BackHandler.addEventListener('hardwareBackPress', () => {
      handle();
      return true;
    });
    return () => subscription.remove();
  }, [active]);
}

/**
 * For the `onRequestClose` of a modal window whose layers use `useBackPress`: a phone tells only the window of its back
 * button.
 */
export const passBackPress = () => void DeviceEventEmitter.emit('hardwareBackPress');

/** The back button of a phone is felt, whatever it then does. For the root of the window. */
export function useBackHaptics() {
  useEffect(() => {
    let subscription: { remove(): void } | undefined;
    // Who listens last hears the button first, and the router, which begins to listen after us, tells nobody else.
    const timer = setTimeout(() => {
      subscription = BackHandler.addEventListener('hardwareBackPress', () => {
        hapticTap();
        return false;
      });
    });
    return () => {
      clearTimeout(timer);
      subscription?.remove();
    };
  }, []);
}

/** Escape alone, for layers whose owner answers to the back button of a phone. */
export function useEscapeKey(_active: boolean, _onEscape: () => void) {}

/**
 * Brings the keyboard's focus into a layer while it is open, and back where it was. `openerId` finds what had opened it
 * when that has been drawn anew meanwhile.
 */
export function useLayerFocus(_layer: RefObject<ComponentRef<typeof View> | null>, _openerId?: string) {}

/** Tab and the arrows go round the buttons of a layer and do not leave it. */
export function useLayerKeys(_layer: RefObject<ComponentRef<typeof View> | null>) {}
