import { act, createElement } from 'react';
import { createRoot } from 'test-renderer';
import { expect, test, vi } from 'vitest';
import type { LocalConversationRecord } from '@/storage/types';
import { useChatRowMenu } from './use-chat-row-menu';

vi.mock('expo-router', () => ({ router: {} }));
vi.mock('@/ui/use-confirm', () => ({ useConfirm: () => ({}) }));
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);

let menu!: ReturnType<typeof useChatRowMenu>;
function List() {
  menu = useChatRowMenu();
  return null;
}
const chat = (conversationId: string) => ({ conversationId }) as LocalConversationRecord;

test("a chat's menu works and stays open while an action on another chat is still running", async () => {
  await act(async () => createRoot().render(createElement(List)));
  const archivedIds: string[] = [];
  const finishActions: (() => void)[] = [];
  const archive = ({ conversationId }: LocalConversationRecord) => {
    archivedIds.push(conversationId);
    return new Promise<void>((resolve) => finishActions.push(resolve));
  };
  for (const id of ['first', 'second']) {
    await act(async () => menu.open(chat(id), 0));
    await act(async () => void menu.runThenClose(archive));
  }
  expect(archivedIds).toEqual(['first', 'second']);
  await act(async () => finishActions[0]?.());
  expect(menu.target?.chat.conversationId).toBe('second');
  await act(async () => finishActions[1]?.());
  expect(menu.target).toBeNull();
});
