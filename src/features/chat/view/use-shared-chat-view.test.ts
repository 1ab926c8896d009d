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
function Chat({ embedded, jumpKey }: { embedded: boolean; jumpKey: string }) {
  view = useSharedChatView({ chatId: 'chat', embedded }, jumpKey);
  return null;
}

test('widening the window does not repeat the jump with which a chat was opened', () => {
  const jumpKey = getJumpKey({ target: 'found', jumpAt: '1798729200000' });
  show(createElement(Chat, { key: 'screen', embedded: false, jumpKey }));
  view.store.setState({ lastShown: { opening: 1, jumpKey } });
  show();
  const jumpKeyInPane = getJumpKey({ target: 'found', jumpAt: '1' });
  show(createElement(Chat, { key: 'pane', embedded: true, jumpKey: jumpKeyInPane }));
  expect(view.store.getState().lastShown).toEqual({ opening: 1, jumpKey: jumpKeyInPane });
});
