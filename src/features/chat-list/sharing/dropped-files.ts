import { AccountChangedError } from '@/core/current-account';
import { stagePastedFiles } from '@/features/media/picking/pick-files';
import { prepareForSend } from '@/features/media/picking/prepare';
import { limitFileCount } from '@/features/media/picking/staged-files';
import type { ConversationContext } from '@/model/types/timeline';
import { failureMessage } from '@/store/failure-message';
import { sendToChats } from '@/store/send-to-chats';
import { toast } from '@/store/toast';

/** Sends files dropped on a chat in the list immediately, as one message. */
export async function sendDroppedFiles(chat: ConversationContext, files: File[]): Promise<void> {
  const staged = stagePastedFiles(limitFileCount(files));
  const message = { text: '', files: async () => prepareForSend(await staged) };
  const [failure] = await sendToChats([chat], [message], new Map());
  if (failure && !(failure.error instanceof AccountChangedError))
    toast(failureMessage(failure.error, 'Не удалось отправить'));
}
