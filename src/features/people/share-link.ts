import { shareText } from '@/platform/links';
import { toast } from '@/store/toast';

/** Shares a link. Many browsers can only copy it, so a toast confirms that. */
export async function shareLink(link: string): Promise<void> {
  const result = await shareText(link).catch(() => null);
  if (result === 'copied') toast('Ссылка скопирована');
}
