import { toggleChecklistItem } from '@/model/rich-text-lists';
import type { MessageRow } from '@/model/types/timeline';
import { useMessageStore } from '@/store/message-store';
import { hapticTap } from '@/ui/haptics';
import type { ChatView } from '../contract';

/** Ticks a box in an own message, which is an edit of its text. */
export async function toggleChecklistBox(view: ChatView, row: MessageRow, box: number): Promise<void> {
  const text = toggleChecklistItem(row.renderText ?? '', box);
  if (!row.messageId || !text) return;
  hapticTap();
  const result = await useMessageStore
    .getState()
    .editMessage(view.context(), row.messageId, text, row.attachments);
  if (!result.ok) view.store.setState({ errorLine: result.error });
}
