// @vitest-environment jsdom
import { createElement } from 'react';
import { expect, test, vi } from 'vitest';
import { openPage } from '../../../../../tests/helpers/page';
import { MiniAppWebView } from './mini-app-web-view.web';

vi.mock('./use-focus-guard', () => ({ useFocusGuard: () => false }));

const { show } = openPage();

test('a message is attributed only to the mini app that sent it', () => {
  const onEvent = vi.fn();
  const app = (botName: string) =>
    createElement(MiniAppWebView, {
      key: botName,
      uri: 'https://apps.example/',
      botUserId: botName,
      botName,
      backgroundColor: '#FFFFFF',
      isHidden: false,
      onLoadEnd() {},
      onEvent: (eventType) => onEvent(botName, eventType),
    });
  show(app('Почта'), app('Банк'));
  const { contentWindow: source } = document.querySelector<HTMLIFrameElement>('[title=Почта]')!;
  const data = JSON.stringify({ eventType: 'web_app_request_phone' });
  window.dispatchEvent(new MessageEvent('message', { source, origin: 'https://apps.example', data }));
  expect(onEvent.mock.calls).toEqual([['Почта', 'web_app_request_phone']]);
});
