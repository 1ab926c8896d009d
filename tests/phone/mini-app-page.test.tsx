import { beforeEach, expect, jest, test } from '@jest/globals';
import { act, render, waitFor } from '@testing-library/react-native/pure';
import type { ComponentProps, Ref } from 'react';
import type { WebView } from 'react-native-webview';
import { MiniAppWebView } from '@/features/bots/mini-apps/bridge/mini-app-web-view';
import type { MiniAppWebViewHandle } from '@/features/bots/mini-apps/bridge/mini-app-web-view-props';
import { buildOfflinePage, captureMiniAppResource } from '@/messaging/mini-app-cache';

type ViewProps = ComponentProps<typeof WebView>;

const mockInjectJavaScript = jest.fn();
const mockRenderWebView = jest.fn<(props: ViewProps) => void>();
jest.mock('react-native-webview', () => {
  const { useImperativeHandle } = require('react');
  return {
    WebView({ ref, ...props }: ViewProps & { ref: Ref<object> }) {
      mockRenderWebView(props);
      useImperativeHandle(ref, () => ({ injectJavaScript: mockInjectJavaScript }));
      return null;
    },
  };
});
jest.mock('@/messaging/mini-app-cache', () => ({
  MINI_APP_CAPTURE_SCRIPT: 'capture()',
  buildOfflinePage: jest.fn(),
  captureMiniAppResource: jest.fn(),
}));

const HOME = 'https://app.example';
const handle = { current: null as MiniAppWebViewHandle | null };
const onEvent = jest.fn();

/** Returns the props of the web view as it was last rendered. */
const getViewProps = () => mockRenderWebView.mock.lastCall![0];
const sendFromPage = (message: object, url = HOME) =>
  getViewProps().onMessage?.({ nativeEvent: { data: JSON.stringify(message), url } } as never);
const cacheMessage = { kpCache: 'put', key: '/data', mime: 'text/plain', b64: 'YQ==' };

beforeEach(async () => {
  jest.clearAllMocks();
  await render(
    <MiniAppWebView
      ref={handle}
      uri={`${HOME}/?a=1#kpWebAppData=x`}
      botUserId="bot"
      botName="Бот"
      backgroundColor="#000000"
      isHidden={false}
      onEvent={onEvent}
      onLoadEnd={() => {}}
    />,
  );
});

test('messages from a page are handled with the permissions of its origin, and responses only go to that origin', async () => {
  sendFromPage({ eventType: 'web_app_ready', eventData: '{}' });
  getViewProps().onLoadStart?.({ nativeEvent: { url: 'https://stranger.example/a' } } as never);
  sendFromPage({ eventType: 'web_app_ready' }, 'https://stranger.example');
  expect(onEvent.mock.calls).toEqual([
    ['web_app_ready', '{}', { origin: HOME, isLaunchPage: true }],
    ['web_app_ready', undefined, { origin: 'https://stranger.example', isLaunchPage: false }],
  ]);
  handle.current?.send('popup_closed', { button_id: 'a' }, HOME);
  expect(mockInjectJavaScript).toHaveBeenCalledWith(expect.stringContaining(`location.origin !== "${HOME}"`));
});

test('a page that fails to load is replaced by its offline copy, which is not cached again', async () => {
  sendFromPage(cacheMessage);
  sendFromPage(cacheMessage, 'https://stranger.example');
  expect(captureMiniAppResource).toHaveBeenCalledTimes(1);

  const copy = { html: '<head></head>', baseUrl: `${HOME}/?a=1` };
  jest.mocked(buildOfflinePage).mockResolvedValue(copy);
  await act(async () => getViewProps().onError?.({} as never));
  await waitFor(() => expect(getViewProps().source).toMatchObject({ baseUrl: copy.baseUrl }));
  expect(getViewProps().source).toMatchObject({ html: expect.stringContaining('#kpWebAppData=x') });
  expect(getViewProps().injectedJavaScriptBeforeContentLoaded).not.toContain('capture()');
  sendFromPage(cacheMessage);
  expect(captureMiniAppResource).toHaveBeenCalledTimes(1);
});
