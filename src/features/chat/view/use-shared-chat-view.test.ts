// @vitest-environment jsdom
import { createElement } from 'react';
import { expect, test, vi } from 'vitest';
import { openPage } from '../../../../tests/helpers/page';
import type { ChatView } from '../chat-view';
import { getJumpKey } from '../timeline/use-jumps';
import { useSharedChatView } from './use-shared-chat-view';

vi.mock('expo-router', () => ({ router: {}, useNavigation: () => ({ isFocused: () => true }) }));
vi.mock('react-native-safe-area-context', () => ({}));

const { show } = openPage();

let view: ChatView;
function Chat({ embedded, wish }: { embedded: boolean; wish: string }) {
  view = useSharedChatView({ chatId: 'chat', embedded }, wish);
  return null;
}

test('widening the window does not repeat the jump with which a chat was opened', () => {
  const wish = getJumpKey({ target: 'found', jumpAt: '1798729200000' });
  show(createElement(Chat, { key: 'screen', embedded: false, wish }));
  view.store.setState({ lastShown: { opening: 1, wish } });
  show();
  const wishInPane = getJumpKey({ target: 'found', jumpAt: '1' });
  show(createElement(Chat, { key: 'pane', embedded: true, wish: wishInPane }));
  expect(view.store.getState().lastShown).toEqual({ opening: 1, wish: wishInPane });
});
