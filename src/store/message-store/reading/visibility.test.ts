import { expect, test } from 'vitest';
import { setAppStateForTest } from '@/platform/app-state.node';
import { useCallStore } from '../../call-store';
import { messageState } from '../state';
import { isChatInView } from './visibility';

test('nobody sees the chat below a call that fills the window', () => {
  setAppStateForTest('active');
  messageState.setState({ activeConversationId: 'chat' });
  const call = useCallStore.getState();
  call.set({ phase: 'active' });
  expect(isChatInView('chat')).toBe(false);
  call.set({ minimized: true });
  expect(isChatInView('chat')).toBe(true);
});
