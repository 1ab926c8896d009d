import { act, createElement } from 'react';
import { createRoot } from 'test-renderer';
import { beforeEach, expect, test, vi } from 'vitest';
import { useDraftStore } from '@/store/draft-store';
import { type ChatView, ChatViewContext } from '../chat-view';
import { useDraftAndTyping } from './use-draft-and-typing';

const notifications = vi.hoisted(() => [] as string[]);
vi.mock('@/session/realtime', () => ({
  notifyTypingStart: (chatId: string) => notifications.push(`${chatId} types`),
  notifyTypingStop: (chatId: string) => notifications.push(`${chatId} stops`),
}));
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);

const view = { chatId: 'chat', store: { getState: () => ({ detail: null }) } } as unknown as ChatView;

function Composer() {
  const report = useDraftAndTyping(true);
  return createElement('Field', { onChange: report });
}

beforeEach(() => {
  notifications.length = 0;
});

test.each([
  ['Ещё не допис', ['chat types', 'chat stops'], 'Ещё не допис'],
  ['', [], undefined],
])('leaving a chat with the draft "%s" leaves no typing notice behind', async (text, notices, draft) => {
  const root = createRoot();
  await act(async () =>
    root.render(createElement(ChatViewContext, { value: view }, createElement(Composer))),
  );
  const field = root.container.queryAll((element) => element.type === 'Field')[0]!;
  await act(async () => field.props.onChange(text));
  await act(async () => root.unmount());
  expect(notifications).toEqual(notices);
  expect(useDraftStore.getState().draftsByConversation.chat).toBe(draft);
});
