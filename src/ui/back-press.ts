import { type ComponentRef, type RefObject, useContext, useEffect, useEffectEvent } from 'react';
import { BackHandler, type View } from 'react-native';
import { hapticTap } from './haptics';
import { useSteadyLayout } from './steady-layout';
import { WindowLayersContext } from './window-layers';

/** While active, the way back (a phone's back button, Escape in browsers) calls `onBack` and nothing else. */
export function useBackPress(active: boolean, onBack: () => void) {
  useSteadyLayout(active);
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

/** For browsers alone: the owner answers to the back button of a phone in another way. */
export function useEscapeKey(_active: boolean, _onEscape: () => void) {}

/**
 * Brings the keyboard's focus into a layer while it is open, and back where it was. `openerId` finds what had opened it
 * when that has been drawn anew meanwhile.
 */
export function useLayerFocus(_layer: RefObject<ComponentRef<typeof View> | null>, _openerId?: string) {}

/** Tab does not leave a layer. With `byArrows` these, too, go round its buttons. */
export function useLayerKeys(_layer: RefObject<ComponentRef<typeof View> | null>, _byArrows: boolean) {}
