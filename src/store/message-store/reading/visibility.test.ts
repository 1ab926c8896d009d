import { expect, test } from 'vitest';
import { setAppStateForTest } from '@/platform/app-state.node';
import { useCallStore } from '../../call-store';
import { messageState } from '../state';
import { isChatInView } from './visibility';

test('a chat below a call that fills the window is not in view', () => {
  setAppStateForTest('active');
  messageState.setState({ activeConversationId: 'chat' });
  const call = useCallStore.getState();
  call.set({ phase: 'active' });
  expect(isChatInView('chat')).toBe(false);
  call.set({ minimized: true });
  expect(isChatInView('chat')).toBe(true);
});
