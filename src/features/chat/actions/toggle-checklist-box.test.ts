import { expect, test, vi } from 'vitest';
import type { MessageRow } from '@/model/types/timeline';
import { useMessageStore } from '@/store/message-store';
import type { ChatView } from '../chat-view';
import { toggleChecklistBox } from './toggle-checklist-box';

test('two quick ticks both count, even before the first one is displayed', async () => {
  const editMessage = vi.fn(async () => ({ ok: true as const }));
  useMessageStore.setState({ editMessage });
  const view = { context: () => ({}) } as ChatView;
  const row = { messageId: 'm1', renderText: '☐ Хлеб\n☐ Сыр', attachments: [] } as unknown as MessageRow;
  await Promise.all([toggleChecklistBox(view, row, 0), toggleChecklistBox(view, row, 1)]);
  expect(editMessage).toHaveBeenLastCalledWith({}, 'm1', '☑ Хлеб\n☑ Сыр', []);
});
