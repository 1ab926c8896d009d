import { act, createElement } from 'react';
import { createRoot, type Root } from 'test-renderer';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import { deleteMessagesForConversation, upsertMessages, writeViews } from '@/storage/messages';
import { message, signInNewUser } from '@/storage/test-fixtures';
import { useMessageStore } from '@/store/message-store';
import { viewOf } from '@/store/message-store/decode';
import { EMPTY_TIMELINE } from '@/store/message-store/timeline/rows';
import { type ChatView, ChatViewContext, type ChatViewState } from '../chat-view';
import { usePins, usePinUpdates } from './use-pins';

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
vi.stubGlobal('fetch', () => new Promise(() => {})); // stored pins do not wait for the server

/** Older than the loaded history. */
const pinned = message(1, { cryptoFormat: 'STUB_V1' });
const write = (renderText: string) =>
  act(() => writeViews([viewOf(pinned, { renderText, decodeStatus: 'decoded' })]));

let root: Root;
let shown: string[];
function Banner() {
  usePinUpdates();
  shown = usePins().map(({ preview }) => preview);
  return null;
}

beforeEach(async () => {
  signInNewUser();
  await upsertMessages([pinned]);
  await write('Сбор в девять');
  useMessageStore.setState({ byConversation: { chat: EMPTY_TIMELINE } });
  const detail = { type: 'direct', pinnedMessages: [{ messageId: pinned.messageId, previewText: null }] };
  const store = createStore(() => ({ detail }) as unknown as ChatViewState);
  const context = () => ({ conversationId: 'chat', conversationType: 'direct' });
  const view = { chatId: 'chat', store, context } as unknown as ChatView;
  root = createRoot();
  await act(async () => root.render(createElement(ChatViewContext, { value: view }, createElement(Banner))));
  await vi.waitFor(() => expect(shown).toEqual(['Сбор в девять']));
});
afterEach(() => act(async () => root.unmount()));

test('a pinned message shows its new text after an edit', async () => {
  await write('Сбор в десять');
  await vi.waitFor(() => expect(shown).toEqual(['Сбор в десять']));
});

test('no pins remain after the history of a chat is deleted', async () => {
  await act(() => deleteMessagesForConversation('chat'));
  expect(shown).toEqual([]);
});
