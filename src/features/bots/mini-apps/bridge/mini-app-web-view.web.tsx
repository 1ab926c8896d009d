import { useEffect, useEffectEvent, useImperativeHandle, useRef, useState } from 'react';
import { parseEventFields } from './event-fields';
import { trackLaunchOrigins } from './launch-origins';
import type { MiniAppWebViewProps } from './mini-app-web-view-props';
import { useFocusGuard } from './use-focus-guard';

/** The page's first message may arrive some time after the frame has loaded. */
const FIRST_MESSAGE_TIMEOUT_MS = 3000;

/** A bot's page in a sandbox. It can neither read nor navigate the app, and gets no camera or microphone. */
export function MiniAppWebView(props: MiniAppWebViewProps) {
  const { ref, botName, backgroundColor, isHidden, onEvent, onLoadEnd } = props;
  const frame = useRef<HTMLIFrameElement>(null);
  const [uri] = useState(props.uri);
  const [launch] = useState(() => trackLaunchOrigins(uri));
  const close = () => onEvent('web_app_close', null, launch.getPage(new URL(uri).origin));
  const isFocusBlocked = useFocusGuard(frame, isHidden, close);

  useImperativeHandle(ref, () => ({
    send(eventType, eventData, origin = '*') {
      if (origin === 'null') return; // pages with an opaque origin cannot be told apart
      frame.current?.contentWindow?.postMessage(JSON.stringify({ eventType, eventData }), origin);
    },
    answerMediaRequest() {}, // never requested in browsers
  }));

  const handleMessage = useEffectEvent(({ source, origin, data }: MessageEvent) => {
    if (!source || source !== frame.current?.contentWindow) return;
    const { eventType, eventData } = parseEventFields(data);
    if (typeof eventType !== 'string') return;
    launch.addOrigin(origin);
    launch.finish();
    onEvent(eventType, eventData, launch.getPage(origin));
  });
  useEffect(() => {
    const listen = (event: MessageEvent) => handleMessage(event);
    window.addEventListener('message', listen);
    return () => window.removeEventListener('message', listen);
  }, []);

  return (
    <iframe
      ref={frame}
      src={uri}
      title={botName}
      sandbox="allow-scripts allow-same-origin allow-forms"
      referrerPolicy="no-referrer"
      onLoad={() => {
        setTimeout(launch.finish, FIRST_MESSAGE_TIMEOUT_MS);
        onLoadEnd();
      }}
      style={{
        display: isFocusBlocked ? 'none' : undefined,
        flex: 1,
        width: '100%',
        height: '100%',
        border: 0,
        backgroundColor,
      }}
    />
  );
}
