import { useEffect, useEffectEvent, useImperativeHandle, useRef } from 'react';
import type { MapFrameProps } from './map-frame-props';

/** A page of the maps. It fills its parent, and cannot lead the app away. */
export function MapFrame({ ref, url, background, onMessage }: MapFrameProps) {
  const frame = useRef<HTMLIFrameElement>(null);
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
    <iframe
      key={url} // a frame does not load anew for what stands after "#"
      ref={frame}
      src={url}
      title="Карта"
      sandbox="allow-scripts allow-same-origin allow-popups"
      style={{ flex: 1, width: '100%', border: 0, backgroundColor: background }}
    />
  );
}
