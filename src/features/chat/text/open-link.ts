import { router } from 'expo-router';
import { ownUserId } from '@/core/current-account';
import { openAppLink } from '@/features/navigation/open-app-link';
import { openChatScreen } from '@/features/navigation/open-chat';
import { toReadableUrl } from '@/model/links';
import { openUrl } from '@/platform/links';
import { getLocalConversation } from '@/storage/conversations';
import { appAlert } from '@/store/alert-store';
import { getProfileLinkUsername } from './text-tokens';
import { toWebUrl } from './to-web-url';
import { isTrustedChat, trustChat } from './trusted-chats';

const ignore = () => {};

export function openUsername(name: string) {
  router.push(`/profile/u/${encodeURIComponent(name.toLowerCase())}`);
}

/** Checks the local database, as the user may have joined or left since the link was looked up. */
export async function openChannel(name: string, id: string) {
  const localChat = await getLocalConversation(id).catch(ignore);
  if (localChat) await openChatScreen(id);
  else openUsername(name);
}

/** Opens the profile of another user; does nothing for the user's own. */
export function openProfile(userId: string) {
  if (userId !== ownUserId()) router.push({ pathname: '/profile/[userId]', params: { userId } });
}

export function openMessageLink(link: string, conversationId?: string) {
  const username = getProfileLinkUsername(link);
  if (username) openUsername(username);
  else if (!openAppLink(link)) confirmOpenExternalLink(link, conversationId);
}

/** Asks for confirmation, unless links from this chat are trusted. Only opens web pages. */
export function confirmOpenExternalLink(link: string, conversationId?: string) {
  const address = toWebUrl(link);
  if (!address) return;
  const open = () => openUrl(address).catch(ignore);
  if (conversationId && isTrustedChat(conversationId)) return void open();
  appAlert(
    'Перейти по ссылке?',
    `${toReadableUrl(address)}\n\nУбедитесь, что сайт вам знаком.`,
    [
      { text: 'Отмена', style: 'cancel' },
      {
        text: 'Перейти',
        onPress: (_value, always) => {
          if (conversationId && always) trustChat(conversationId);
          void open();
        },
      },
    ],
    conversationId ? { checkbox: { label: 'Всегда открывать ссылки из этого чата' } } : undefined,
  );
}
