import { ownContactCard } from '@/features/cards/contact-card';
import type { ContactCard } from '@/model/contents/contact';
import { appAlert } from '@/store/alert-store';
import { useAuthStore } from '@/store/auth-store';
import type { ChatView } from '../chat-view';
import { openContactPicker } from '../sends/attachables';
import { handleSendContact } from '../sends/send-media';
import { getBotName } from './press-inline-button';

/** Handles a bot's request for the user's contact card, or for one the user picks. */
export function handleBotRequestContact(view: ChatView, kind: 'own' | 'shared') {
  if (kind === 'shared') return openContactPicker(view, getBotName(view));
  const { user } = useAuthStore.getState();
  if (!user) return;
  const card = ownContactCard(user);
  appAlert('Передать свой контакт?', formatContactRequest(getBotName(view), card), [
    { text: 'Отмена', style: 'cancel' },
    { text: 'Передать', onPress: () => void handleSendContact(view, card) },
  ]);
}

function formatContactRequest(
  botName: string,
  { name, phones: [phone], emails: [email] }: ContactCard,
): string {
  return [
    `${botName} получит ваши данные:`,
    '',
    `Имя: ${name}`,
    `Телефон: ${phone ?? 'не указан'}`,
    ...(email ? [`Почта: ${email}`] : []),
    '',
    'Передавайте их только ботам, которым доверяете.',
  ].join('\n');
}
