import { beforeEach, expect, jest, test } from '@jest/globals';
import { act, render, waitFor } from '@testing-library/react-native/pure';
import type { ComponentProps, Ref } from 'react';
import type { WebView } from 'react-native-webview';
import { MiniAppWebView } from '@/features/bots/mini-apps/bridge/mini-app-web-view';
import type { MiniAppWebViewHandle } from '@/features/bots/mini-apps/bridge/mini-app-web-view-props';
import { buildOfflinePage, captureMiniAppResource } from '@/messaging/mini-app-cache';

type ViewProps = ComponentProps<typeof WebView>;

const mockRun = jest.fn();
const mockDraw = jest.fn<(props: ViewProps) => void>();
jest.mock('react-native-webview', () => {
  const { useImperativeHandle } = require('react');
  return {
    WebView({ ref, ...props }: ViewProps & { ref: Ref<object> }) {
      mockDraw(props);
      useImperativeHandle(ref, () => ({ injectJavaScript: mockRun }));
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
const view = () => mockDraw.mock.lastCall![0];
const say = (message: object, url = HOME) =>
  view().onMessage?.({ nativeEvent: { data: JSON.stringify(message), url } } as never);
const capture = { kpCache: 'put', key: '/data', mime: 'text/plain', b64: 'YQ==' };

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

test('messages from a page are handled with the permissions of its origin, and answered there', async () => {
  say({ eventType: 'web_app_ready', eventData: '{}' });
  view().onLoadStart?.({ nativeEvent: { url: 'https://stranger.example/a' } } as never);
  say({ eventType: 'web_app_ready' }, 'https://stranger.example');
  expect(onEvent.mock.calls).toEqual([
    ['web_app_ready', '{}', { origin: HOME, isLaunchPage: true }],
    ['web_app_ready', undefined, { origin: 'https://stranger.example', isLaunchPage: false }],
  ]);
  handle.current?.send('popup_closed', { button_id: 'a' }, HOME);
  expect(mockRun).toHaveBeenCalledWith(expect.stringContaining(`location.origin !== "${HOME}"`));
});

test('a page that fails to load is replaced by its offline copy, which is not cached again', async () => {
  say(capture);
  say(capture, 'https://stranger.example');
  expect(captureMiniAppResource).toHaveBeenCalledTimes(1);

  const copy = { html: '<head></head>', baseUrl: `${HOME}/?a=1` };
  jest.mocked(buildOfflinePage).mockResolvedValue(copy);
  await act(async () => view().onError?.({} as never));
  await waitFor(() => expect(view().source).toMatchObject({ baseUrl: copy.baseUrl }));
  expect(view().source).toMatchObject({ html: expect.stringContaining('#kpWebAppData=x') });
  expect(view().injectedJavaScriptBeforeContentLoaded).not.toContain('capture()');
  say(capture);
  expect(captureMiniAppResource).toHaveBeenCalledTimes(1);
});
