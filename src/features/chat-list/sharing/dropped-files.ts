import { prepareForSend } from '@/features/media/picking/prepare';
import { stagePastedFiles } from '@/features/media/picking/sources';
import { takeFirst } from '@/features/media/picking/staged';
import type { ConversationContext } from '@/model/types/timeline';
import { unlessNoRoom } from '@/store/no-room';
import { sendToChats } from '@/store/send-to-chats';
import { toast } from '@/store/toast';

/** Sends files dropped on a chat in the list immediately, as one message. */
export async function sendDroppedFiles(chat: ConversationContext, files: File[]): Promise<void> {
  const staged = stagePastedFiles(takeFirst(files));
  const message = { text: '', files: async () => prepareForSend(await staged) };
  const [failure] = await sendToChats([chat], [message], new Map());
  if (failure) toast(unlessNoRoom(failure.error, 'Не удалось отправить'));
}
