import { pressInlineButton } from '@/api/bot-platform-api';
import { createAccountCheck } from '@/core/current-account';
import { openAppLink } from '@/features/navigation/open-app-link';
import { openForward } from '@/features/navigation/open-forward';
import type { InlineButton } from '@/model/contents/bot-markup';
import { toReadableUrl } from '@/model/links';
import type { BotCallbackAnswer } from '@/model/types/bots';
import type { MessageRow } from '@/model/types/timeline';
import { openInAppBrowser } from '@/platform/links';
import { appAlert } from '@/store/alert-store';
import { toast } from '@/store/toast';
import { hapticTap } from '@/ui/haptics';
import type { ChatView } from '../chat-view';
import { botOf } from '../people/use-chat-bots';
import { toWebUrl } from '../text/to-web-url';
import { openBotApp } from './send-to-bot';

/** Runs the action of a button below a bot's message. The button stays busy until it finishes. */
export async function handleInlineButtonPress(
  view: ChatView,
  { messageId, senderId, attachments }: MessageRow,
  button: InlineButton,
  buttonIndex: number,
): Promise<void> {
  if (!messageId) return;
  switch (button.kind) {
    case 'feed_share': {
      // The feed is a separate bundle.
      const outcome = await import('@/store/publish-to-feed').then(
        (feed) => feed.confirmAndShareToFeed(button.shareText, button.includeMedia ? attachments : []),
        () => 'failed',
      );
      if (outcome === 'published') toast('Опубликовано в ленте');
      if (outcome === 'failed') toast('Не удалось опубликовать — попробуйте ещё раз');
      return;
    }
    case 'chat_share':
      return openForward([{ text: button.shareText }]);
    case 'web_app':
      return openBotApp(view, { botUserId: senderId ?? '', source: 'inline', messageId, buttonIndex });
    case 'url':
      if (!openAppLink(button.url)) confirmOpenUrl(button.url);
      return;
    case 'callback':
      return sendCallback(view, messageId, button.data);
  }
}

function confirmOpenUrl(url: string) {
  const address = toWebUrl(url);
  if (!address) return;
  appAlert('Открыть ссылку?', toReadableUrl(address), [
    { text: 'Отмена', style: 'cancel' },
    { text: 'Открыть', onPress: () => void openInAppBrowser(address).catch(() => {}) },
  ]);
}

async function sendCallback(view: ChatView, messageId: string, data: string) {
  hapticTap();
  const isSameAccount = createAccountCheck();
  const errorResponse: BotCallbackAnswer = { text: 'Бот не отвечает — попробуйте ещё раз' };
  const { text, show_alert } = await pressInlineButton({ chatId: view.chatId, messageId, data }).catch(
    () => errorResponse,
  );
  if (!text || !isSameAccount()) return;
  if (show_alert) appAlert(getBotName(view), text);
  else toast(text);
}

export function getBotName({ store }: ChatView): string {
  const { detail, people } = store.getState();
  return people.names[botOf(detail)?.id ?? ''] || 'Бот';
}
