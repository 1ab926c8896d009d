import {
  type ComponentRef,
  type RefObject,
  useContext,
  useEffect,
  useEffectEvent,
  useId,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
// @ts-expect-error It comes without types.
import { createPortal } from 'react-dom';
import { StyleSheet, View } from 'react-native';
import { useBackPress, useFocusTrap, useLayerFocus, useRegisterModalWindow } from './back-press.web';
import { Cover, useCloseOnLeave } from './cover';
import { lockedRef } from './inert-ref.web';
import type { ModalWindowProps } from './modal-window-props';
import { createLayers, LockedContext, type WindowLayers, WindowLayersContext } from './window-layers';

const KEYFRAMES = {
  none: null,
  fade: [{ opacity: 0 }, { opacity: 1 }],
  slide: [{ transform: 'translateY(100%)' }, { transform: 'none' }],
};
const ENTER = { duration: 250, easing: 'cubic-bezier(0.215, 0.61, 0.355, 1)' };
const EXIT = { duration: 250, easing: 'cubic-bezier(0.47, 0, 0.745, 0.715)', fill: 'forwards' } as const;

export function ModalWindow({ visible = true, ...props }: ModalWindowProps) {
  const [isMounted, setMounted] = useState(visible);
  if (visible && !isMounted) setMounted(true);
  useCloseOnLeave(visible && !props.opaque, props.onRequestClose);
  if (!isMounted) return null;
  return createPortal(
    <MountedWindow {...props} isOpen={visible} onClosed={() => setMounted(false)} />,
    document.body,
  );
}

interface MountedWindowProps extends Omit<ModalWindowProps, 'visible'> {
  isOpen: boolean;
  onClosed(): void;
}

function MountedWindow(props: MountedWindowProps) {
  const { label, opaque, isOpen, onRequestClose, children } = props;
  const element = useRef<ComponentRef<typeof View>>(null);
  const [layers] = useState(createLayers);
  useOpenAnimation(element, props);
  useAppLock(element);
  useAccessibleName(element, label);
  return (
    <WindowLayersContext value={layers}>
      <View
        ref={element}
        style={[styles.window, opaque && styles.opaque, { pointerEvents: isOpen ? 'auto' : 'none' }]}
        role="dialog"
        aria-label={label ?? undefined}
        aria-modal={isOpen}
        tabIndex={-1}
      >
        {isOpen ? (
          <OpenWindowHooks element={element} layers={layers} onRequestClose={onRequestClose} />
        ) : null}
        {opaque ? <Cover>{children}</Cover> : children}
      </View>
    </WindowLayersContext>
  );
}

type OpenWindowHooksProps = Pick<ModalWindowProps, 'onRequestClose'> & {
  element: RefObject<ComponentRef<typeof View> | null>;
  layers: WindowLayers;
};

/** Must come first in the window, so that whatever opens inside at the same time is above it. */
function OpenWindowHooks({ element, layers, onRequestClose }: OpenWindowHooksProps) {
  useRegisterModalWindow(layers, element);
  useBackPress(true, onRequestClose);
  useLayerFocus(element);
  useFocusTrap(element, /* withArrows */ false);
  return null;
}

/** The page's own lock does not cover the windows beside it. */
function useAppLock(element: RefObject<ComponentRef<typeof View> | null>) {
  const isLocked = useContext(LockedContext);
  useLayoutEffect(() => lockedRef(isLocked)(element.current), [element, isLocked]);
}

/** Screen readers do not find the heading on their own. */
function useAccessibleName(element: RefObject<ComponentRef<typeof View> | null>, label: string | null) {
  const id = useId();
  useEffect(() => {
    const window = element.current as unknown as HTMLElement | null;
    const heading = label ? null : window?.querySelector('h1, [role="heading"]');
    if (!heading) return window?.removeAttribute('aria-labelledby');
    heading.id ||= id;
    window?.setAttribute('aria-labelledby', heading.id);
  }); // on every render, as another step has another heading
}

/** Animates in when it opens, and out when it closes. Removing it from the page skips the animation. */
function useOpenAnimation(
  element: RefObject<ComponentRef<typeof View> | null>,
  { animationType = 'none', isOpen, onShow, onClosed }: MountedWindowProps,
) {
  const onFinish = useEffectEvent(() => (isOpen ? onShow?.() : onClosed()));
  useLayoutEffect(() => {
    const prefersReducedMotion = window.matchMedia?.('(prefers-reduced-motion: reduce)').matches;
    const frames = prefersReducedMotion ? null : KEYFRAMES[animationType];
    const page = element.current as unknown as HTMLElement | null;
    const animation =
      frames && page?.animate?.(isOpen ? frames : [...frames].reverse(), isOpen ? ENTER : EXIT);
    if (!animation) return onFinish();
    animation.onfinish = () => onFinish();
    return () => animation.cancel();
  }, [element, animationType, isOpen]);
}

const styles = StyleSheet.create({
  window: {
    ...StyleSheet.absoluteFill,
    zIndex: 9999,
    outlineWidth: 0,
  },
  opaque: { backgroundColor: '#FFFFFF' },
});
