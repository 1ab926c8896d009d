import { shareText } from '@/platform/links';
import { composeSms } from '@/platform/sms';
import { settings } from '@/settings';
import { toast } from '@/store/toast';

/** Invites by text message if the device can send one, otherwise through the share dialog. */
export async function inviteContactToApp(phone: string): Promise<void> {
  const text = `Привет! Я уже в Kestrup Присоединяйся — будем на связи: ${settings.shortLinkSite}`;
  if (phone && (await composeSms(phone, text))) return;
  const result = await shareText(text).catch(() => null);
  if (result === 'copied') toast('Приглашение скопировано');
}
