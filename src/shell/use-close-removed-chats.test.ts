import { act, createElement } from 'react';
import { createRoot } from 'test-renderer';
import { expect, test, vi } from 'vitest';
import { listChatAudio } from '@/features/media/playback/chat-audio';
import type { MiniAppSession } from '@/model/types/bots';
import type { MessageRow } from '@/model/types/timeline';
import { useAudioPlaybackStore } from '@/store/audio-playback-store';
import { useConversationListStore } from '@/store/conversation-list-store';
import { useHiddenChatsStore } from '@/store/hidden-chats-store';
import { useMiniAppStore } from '@/store/mini-app-store';
import { useCloseRemovedChats } from './use-close-removed-chats';

vi.mock('expo-router', () => ({ useRouter: () => ({}), useGlobalSearchParams: () => ({}) }));
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);

function Shell() {
  useCloseRemovedChats();
  return null;
}

test.each([
  ['a voice message of a hidden chat stops', 'hidden', undefined],
  ['a voice message of another chat continues', 'other', 'voice'],
])('when the hidden chats are hidden again, %s', async (_, chatId, playing) => {
  useConversationListStore.setState({ secretIds: new Set(['hidden']) });
  useHiddenChatsStore.setState({ revealed: true });
  const root = createRoot();
  await act(async () => root.render(createElement(Shell)));
  const attachments = [{ attachmentId: 'voice', kind: 'audio', waveform: [1] }];
  listChatAudio(chatId, [{ messageId: 'message', attachments } as MessageRow]);
  const texts = { title: 'Марина', subtitle: '', artworkUrl: null };
  useAudioPlaybackStore.getState().startSession({ attachmentId: 'voice', uri: '', isVoice: true, ...texts });
  await act(async () => useHiddenChatsStore.getState().hide());
  expect(useAudioPlaybackStore.getState().session?.attachmentId).toBe(playing);
  await act(async () => root.unmount());
});

test('when the hidden chats are hidden again, minimised mini apps close unless they have unsaved input', async () => {
  useConversationListStore.setState({ secretIds: new Set(['hidden']) });
  useHiddenChatsStore.setState({ revealed: true });
  const root = createRoot();
  await act(async () => root.render(createElement(Shell)));
  const { open, updateUi, minimize } = useMiniAppStore.getState();
  open({ sessionId: 'music', botUserId: 'music', chatId: 'other' } as MiniAppSession);
  open({ sessionId: 'game', botUserId: 'game', chatId: 'hidden' } as MiniAppSession);
  open({ sessionId: 'form', botUserId: 'form', chatId: 'hidden' } as MiniAppSession);
  updateUi({ closingConfirmation: true }, 'form');
  minimize();
  await act(async () => useHiddenChatsStore.getState().hide());
  const openIds = useMiniAppStore.getState().entries.map(({ session }) => session.sessionId);
  expect(openIds).toEqual(['music', 'form']);
  await act(async () => root.unmount());
});
