import { shareText } from '@/platform/links';
import { toast } from '@/store/toast';

/** Many browsers have nothing to share with: there the link is copied, which nobody would see. */
export async function shareLink(link: string): Promise<void> {
  const done = await shareText(link).catch(() => null);
  if (done === 'copied') toast('Ссылка скопирована');
}
