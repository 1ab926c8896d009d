import { useImperativeHandle, useRef } from 'react';
import { WebView } from 'react-native-webview';
import type { MapFrameProps } from './map-frame-props';

/** A map page that fills its parent. */
export function MapFrame(props: MapFrameProps) {
  const { ref, url, html, background, onMessage, onError, homeUrl, onLeave } = props;
  const view = useRef<WebView<object>>(null);
  useImperativeHandle(ref, () => ({
    send(command) {
      const text = JSON.stringify(command);
      view.current?.injectJavaScript(`window.__mapCommand && window.__mapCommand(${text}); true;`);
    },
  }));
  return (
    <WebView<object>
      ref={view}
      source={html ? { html, baseUrl: homeUrl } : { uri: url }}
      style={{ flex: 1, backgroundColor: background }}
      originWhitelist={['*']}
      javaScriptEnabled
      domStorageEnabled
      scrollEnabled={!html}
      overScrollMode={html ? 'never' : 'always'}
      setSupportMultipleWindows={false}
      onMessage={({ nativeEvent }) => onMessage?.(nativeEvent.data)}
      onError={onError}
      onShouldStartLoadWithRequest={({ url: nextUrl }) => {
        if (nextUrl === 'about:blank' || nextUrl.startsWith(homeUrl)) return true;
        onLeave(nextUrl);
        return false;
      }}
    />
  );
}
