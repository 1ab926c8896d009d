import { openMiniApp } from '@/features/mini-app-launch/open-mini-app';
import { plainMarkup } from '@/model/markup';
import type { MiniAppLaunchRequest } from '@/model/types/bots';
import type { MessageRow } from '@/model/types/timeline';
import { toast } from '@/store/toast';
import { hapticTap } from '@/ui/haptics';
import type { ChatView } from '../chat-view';
import { sendOrShowError } from '../sends/send-content';

/** Does not affect the reply in the composer. */
export async function sendBotText(view: ChatView, text: string): Promise<void> {
  view.store.setState({ errorLine: null });
  const message = { text: plainMarkup(text), replyTo: null };
  await sendOrShowError(view, 'Не удалось отправить сообщение', message);
}

/** In a group, a command tapped in a bot's message is addressed to that bot. */
export function sendTappedCommand(view: ChatView, { senderId }: MessageRow, command: string) {
  const { detail } = view.store.getState();
  const members = detail?.type === 'group' ? detail.members : null;
  const sender = members?.find(({ userId }) => userId === senderId)?.user;
  const needsUsername = sender?.isBot && sender.username && !command.includes('@');
  void sendBotText(view, needsUsername ? `${command}@${sender.username}` : command);
}

export async function openBotApp(
  view: ChatView,
  request: Omit<MiniAppLaunchRequest, 'chatId' | 'botAvatarUri'>,
): Promise<void> {
  hapticTap();
  const botAvatarUri = view.store.getState().people.avatars[request.botUserId] ?? null;
  try {
    await openMiniApp({ ...request, chatId: view.chatId, botAvatarUri });
  } catch {
    toast('Не удалось открыть приложение бота');
  }
}
