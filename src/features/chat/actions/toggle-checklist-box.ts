import { perAccountAndMode } from '@/core/account-store';
import { toggleChecklistItem } from '@/model/rich-text-lists';
import type { MessageRow } from '@/model/types/timeline';
import { useMessageStore } from '@/store/message-store';
import { hapticTap } from '@/ui/haptics';
import type { ChatView } from '../chat-view';

/** Texts that pending ticks produce, by message id, newest last. The row may still show an older one. */
const getPendingTexts = perAccountAndMode(() => new Map<string, string[]>());

/** Ticks a box in the user's own message, which edits its text. */
export async function toggleChecklistBox(view: ChatView, row: MessageRow, boxIndex: number): Promise<void> {
  const { messageId, renderText } = row;
  if (!messageId || !renderText) return;
  const pendingTexts = getPendingTexts();
  const pending = pendingTexts.get(messageId) ?? [];
  // Any other text means that the message was edited elsewhere, which makes the pending ones outdated.
  const texts = pending.includes(renderText) ? pending : [renderText];
  const text = toggleChecklistItem(texts.at(-1)!, boxIndex);
  if (!text) return;
  hapticTap();
  pendingTexts.set(messageId, [...texts, text]);
  const { editMessage } = useMessageStore.getState();
  const result = await editMessage(view.context(), messageId, text, row.attachments);
  if (pendingTexts.get(messageId)?.at(-1) === text) pendingTexts.delete(messageId);
  if (!result.ok) view.store.setState({ errorLine: result.error });
}
