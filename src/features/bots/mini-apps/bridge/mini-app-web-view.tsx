import { useImperativeHandle, useRef, useState } from 'react';
import { WebView } from 'react-native-webview';
import { openPage } from '@/features/mini-app-launch/web-pages';
import {
  buildOfflinePage,
  captureMiniAppResource,
  MINI_APP_CAPTURE_SCRIPT,
} from '@/messaging/mini-app-cache';
import { appVersion } from '@/platform/device-info';
import { parseUrl } from '@/tools/parse-url';
import { asString, parseEventFields } from './event-fields';
import { trackLaunchOrigins } from './launch-origins';
import { getLinkAction } from './link-action';
import { useMediaGrantsStore } from './media-grants';
import type { MiniAppWebViewProps } from './mini-app-web-view-props';
import { embedBridge } from './offline-page';
import { mediaResponseScript, NATIVE_BRIDGE_SCRIPT, receiveEventScript } from './page-scripts';

/** The native view learns of a new permission shortly after the user grants it. */
const GRANT_DELAY_MS = 100;

const getOrigin = (url: string) => parseUrl(url)?.origin ?? 'null';

/** A bot's page, or its offline copy when it cannot be loaded. */
export function MiniAppWebView(props: MiniAppWebViewProps) {
  const { ref, botUserId, backgroundColor, onEvent, onLoadEnd } = props;
  const view = useRef<WebView<object>>(null);
  const [uri] = useState(props.uri);
  const [launch] = useState(() => trackLaunchOrigins(uri));
  const [offlineCopy, setOfflineCopy] = useState<{ html: string; baseUrl: string } | null>(null);
  const [restartCount, setRestartCount] = useState(0);
  const mediaGrants = useMediaGrantsStore((state) => state[botUserId])?.join('\n');

  useImperativeHandle(ref, () => {
    const run = (script: string) => view.current?.injectJavaScript(script);
    return {
      send: (eventType, eventData, origin) => run(receiveEventScript(eventType, eventData, origin)),
      answerMediaRequest: (id, isAllowed, origin) =>
        void setTimeout(() => run(mediaResponseScript(id, isAllowed, origin)), GRANT_DELAY_MS),
    };
  });

  const handleMessage = (data: string, origin: string) => {
    const { kpCache, key, mime, b64, eventType, eventData } = parseEventFields(data);
    if (kpCache === 'put') {
      // A page behind a link must not write to the mini app's offline copy.
      const isFromLivePage = !offlineCopy && origin === getOrigin(uri);
      if (!isFromLivePage || typeof key !== 'string' || typeof b64 !== 'string') return;
      void captureMiniAppResource(botUserId, key, asString(mime), b64);
    } else if (typeof eventType === 'string') {
      const page = launch.getPage(origin);
      // Otherwise this may be a redirect whose load event has not arrived yet.
      if (page.isLaunchPage) launch.finish();
      onEvent(eventType, eventData, page);
    }
  };
  const openOfflineCopy = async () => {
    if (offlineCopy) return;
    const page = await buildOfflinePage(botUserId);
    if (page) setOfflineCopy({ ...page, html: embedBridge(page.html, uri) });
  };

  return (
    <WebView<object>
      key={`${offlineCopy ? 'offline' : 'live'} ${restartCount}`}
      ref={view}
      source={offlineCopy ?? { uri }}
      style={{ flex: 1, backgroundColor }}
      containerStyle={{ backgroundColor }}
      injectedJavaScriptBeforeContentLoaded={
        offlineCopy ? NATIVE_BRIDGE_SCRIPT : `${NATIVE_BRIDGE_SCRIPT}\n${MINI_APP_CAPTURE_SCRIPT}`
      }
      nativeConfig={{ props: { mediaCaptureGrants: mediaGrants } }}
      originWhitelist={['*']}
      javaScriptEnabled
      domStorageEnabled
      cacheEnabled={false}
      allowsInlineMediaPlayback
      setSupportMultipleWindows={false}
      applicationNameForUserAgent={`Kestrup/${appVersion || '0'}`}
      onLoadStart={({ nativeEvent }) => launch.addOrigin(getOrigin(nativeEvent.url))}
      onLoadEnd={() => {
        launch.finish();
        onLoadEnd();
      }}
      onError={() => void openOfflineCopy()}
      onRenderProcessGone={() => setRestartCount((count) => count + 1)}
      onMessage={({ nativeEvent }) => handleMessage(nativeEvent.data, getOrigin(nativeEvent.url))}
      onShouldStartLoadWithRequest={({ url }) => {
        const action = getLinkAction(url);
        if (action === 'open in browser') openPage(url);
        return action === 'load';
      }}
    />
  );
}
