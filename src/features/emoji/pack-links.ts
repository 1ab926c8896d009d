import { PROFILE_HOSTS } from '@/model/profile-links';
import { setClipboard } from '@/platform/clipboard';
import { shareText } from '@/platform/links';
import { settings } from '@/settings';
import { toast } from '@/store/toast';

/** Matches public links to sticker packs, and captures the pack's id. */
export const STICKER_PACK_LINK_PATTERN = new RegExp(
  `^https?://(?:www\\.)?(?:${PROFILE_HOSTS})/getstickers/([0-9a-f-]{36})/?$`,
  'i',
);

export const stickerPackLink = (packId: string): string =>
  `${settings.shortLinkSite}/getstickers/${encodeURIComponent(packId)}`;

export function copyStickerPackLink(packId: string) {
  setClipboard(stickerPackLink(packId)).then(
    () => toast('Ссылка скопирована'),
    () => toast('Не удалось скопировать'),
  );
}

export function shareStickerPack(packId: string, title: string) {
  shareText(`Набор стикеров «${title}»: ${stickerPackLink(packId)}`).then(
    (result) => result === 'copied' && toast('Ссылка скопирована'),
    () => {}, // nothing was shared, as the user can see
  );
}
