import { type RefObject, useEffect, useEffectEvent, useImperativeHandle, useRef } from 'react';
import type { MapFrameProps } from './map-frame-props';

/** A map page that fills its parent and cannot navigate away from the app. */
export function MapFrame({ ref, url, background, onMessage }: MapFrameProps) {
  const place = useRef<HTMLDivElement>(null);
  const frame = useRef<HTMLIFrameElement>(null);
  useKeysOfOurs(frame, place);
  useImperativeHandle(ref, () => ({
    send: (command) => frame.current?.contentWindow?.postMessage(command, new URL(url).origin),
  }));
  const hear = useEffectEvent(({ source, data }: MessageEvent) => {
    if (source === frame.current?.contentWindow && typeof data === 'string') onMessage?.(data);
  });
  useEffect(() => {
    const listen = (event: MessageEvent) => hear(event);
    window.addEventListener('message', listen);
    return () => window.removeEventListener('message', listen);
  }, []);
  return (
    <div ref={place} tabIndex={-1} style={{ flex: 1, display: 'flex', outline: 'none' }}>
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
function useKeysOfOurs(frame: RefObject<HTMLIFrameElement | null>, place: RefObject<HTMLDivElement | null>) {
  useEffect(() => {
    const stops = new AbortController();
    const { signal } = stops;
    let heldKey = '';
    const noteKey = ({ type, key }: KeyboardEvent) => {
      heldKey = type === 'keydown' ? key : '';
    };
    const takeBack = () => {
      if (heldKey !== 'Tab' && document.activeElement === frame.current) place.current?.focus();
      heldKey = ''; // its `keyup` goes to the frame
    };
    window.addEventListener('keydown', noteKey, { capture: true, signal });
    window.addEventListener('keyup', noteKey, { capture: true, signal });
    window.addEventListener('blur', takeBack, { signal });
    return () => stops.abort();
  }, [frame, place]);
}
