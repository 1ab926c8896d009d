import { perAccountAndMode } from '@/core/account-store';
import { toggleChecklistItem } from '@/model/rich-text-lists';
import type { MessageRow } from '@/model/types/timeline';
import { useMessageStore } from '@/store/message-store';
import { hapticTap } from '@/ui/haptics';
import type { ChatView } from '../chat-view';

/** Texts that pending ticks produce, by message id, newest last. The row may still show an older one. */
const worldTexts = perAccountAndMode(() => new Map<string, string[]>());

/** Ticks a box in the user's own message, which edits its text. */
export async function toggleChecklistBox(view: ChatView, row: MessageRow, box: number): Promise<void> {
  const { messageId, renderText } = row;
  if (!messageId || !renderText) return;
  const textsUnderWay = worldTexts();
  const known = textsUnderWay.get(messageId) ?? [];
  const texts = known.includes(renderText) ? known : [renderText];
  const text = toggleChecklistItem(texts.at(-1)!, box);
  if (!text) return;
  hapticTap();
  textsUnderWay.set(messageId, [...texts, text]);
  const { editMessage } = useMessageStore.getState();
  const result = await editMessage(view.context(), messageId, text, row.attachments);
  if (textsUnderWay.get(messageId)?.at(-1) === text) textsUnderWay.delete(messageId);
  if (!result.ok) view.store.setState({ errorLine: result.error });
}
