import { type RefObject, useEffect, useEffectEvent, useImperativeHandle, useRef } from 'react';
import type { MapFrameProps } from './map-frame-props';

/** A map page that fills its parent and cannot navigate away from the app. */
export function MapFrame({ ref, url, background, onMessage }: MapFrameProps) {
  const container = useRef<HTMLDivElement>(null);
  const frame = useRef<HTMLIFrameElement>(null);
  useReclaimFocus(frame, container);
  useImperativeHandle(ref, () => ({
    send: (command) => frame.current?.contentWindow?.postMessage(command, new URL(url).origin),
  }));
  const handleMessage = useEffectEvent(({ source, data }: MessageEvent) => {
    if (source === frame.current?.contentWindow && typeof data === 'string') onMessage?.(data);
  });
  useEffect(() => {
    const listen = (event: MessageEvent) => handleMessage(event);
    window.addEventListener('message', listen);
    return () => window.removeEventListener('message', listen);
  }, []);
  return (
    <div ref={container} tabIndex={-1} style={{ flex: 1, display: 'flex', outline: 'none' }}>
      <iframe
        key={url} // a frame does not reload when only the part after "#" changes
        ref={frame}
        src={url}
        title="Карта"
        sandbox="allow-scripts allow-same-origin allow-popups"
        style={{ flex: 1, border: 0, backgroundColor: background }}
      />
    </div>
  );
}

/** A focused frame keeps key events from our page. Takes the focus back unless the Tab key moved it there. */
function useReclaimFocus(
  frame: RefObject<HTMLIFrameElement | null>,
  container: RefObject<HTMLDivElement | null>,
) {
  useEffect(() => {
    const controller = new AbortController();
    const { signal } = controller;
    let heldKey = '';
    const trackKey = ({ type, key }: KeyboardEvent) => {
      heldKey = type === 'keydown' ? key : '';
    };
    const reclaimFocus = () => {
      if (heldKey !== 'Tab' && document.activeElement === frame.current) container.current?.focus();
      heldKey = ''; // its `keyup` goes to the frame
    };
    window.addEventListener('keydown', trackKey, { capture: true, signal });
    window.addEventListener('keyup', trackKey, { capture: true, signal });
    window.addEventListener('blur', reclaimFocus, { signal });
    return () => controller.abort();
  }, [frame, container]);
}
