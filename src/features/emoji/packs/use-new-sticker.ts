import { useEffect, useEffectEvent, useState } from 'react';
import { AccountChangedError, rejectIfAccountChanged } from '@/core/current-account';
import { encodeSquareAsBase64 } from '@/platform/image-processing';
import { pickSquareImage } from '@/platform/pickers';
import { isDrawable } from '@/platform/pickers-types';
import { appAlert } from '@/store/alert-store';
import { useStickersStore } from '@/store/stickers-store';
import { toast } from '@/store/toast';
import { useGoBackIfFocused } from '@/ui/back-button';
import { useUnsavedScreenGuard } from '@/ui/unsaved-guard';
import { toggleEmoji } from './sticker-emojis';
import { useRefreshPacks } from './use-refresh-packs';

/** Selected instead of a pack id to create a new pack for the sticker. */
export const NEW_PACK = 'new';

const STICKER_SIZE = 512;

const getDefaultTarget = () => useStickersStore.getState().packs.find(({ isOwn }) => isOwn)?.id ?? NEW_PACK;

/** Manages the image, emoji and pack of a sticker that is being created. */
export function useNewSticker() {
  const goBack = useGoBackIfFocused();
  const [image, setImage] = useState<string | null>(null);
  const [emojis, setEmojis] = useState<string[]>([]);
  const [target, setTarget] = useState(getDefaultTarget);
  const [packTitle, setPackTitle] = useState('');
  const [isSaving, setSaving] = useState(false);
  const releaseGuard = useUnsavedScreenGuard(image !== null || packTitle.trim() !== '');

  /** Returns false if the user picked nothing. */
  const pickStickerPhoto = async () => {
    const picked = await pickSquareImage().catch(() => null); // an unreadable image counts as not chosen
    if (!picked) return false;
    if (isDrawable(picked)) setImage(picked.uri);
    else toast('Не удалось загрузить изображение');
    return true;
  };
  const pickFirstPhoto = useEffectEvent(async () => {
    if (!(await pickStickerPhoto())) goBack();
  });
  useRefreshPacks();
  useEffect(() => void pickFirstPhoto(), []);

  async function getOrCreatePackId(): Promise<string> {
    if (target !== NEW_PACK) return target;
    const { id } = await useStickersStore.getState().createPack(packTitle.trim());
    setTarget(id); // if the sticker fails, the next attempt reuses its pack
    return id;
  }

  async function save() {
    if (!image) return;
    if (emojis.length === 0) {
      return appAlert('Выберите эмодзи', 'Хотя бы один — по нему стикер найдётся в поиске.');
    }
    if (target === NEW_PACK && !packTitle.trim()) {
      return appAlert('Название набора', 'Введите название нового набора.');
    }
    setSaving(true);
    try {
      const encodedImage = await rejectIfAccountChanged(encodeSquareAsBase64(image, STICKER_SIZE));
      if (!encodedImage) throw new Error('the image could not be encoded');
      await useStickersStore.getState().addSticker(await getOrCreatePackId(), encodedImage, emojis.join(''));
      releaseGuard();
      goBack();
    } catch (error) {
      if (error instanceof AccountChangedError) return;
      appAlert('Не удалось сохранить', 'Проверьте соединение и попробуйте ещё раз.');
    }
    setSaving(false);
  }

  return {
    image,
    pickStickerPhoto,
    emojis,
    toggleEmoji: (emoji: string) => setEmojis((selected) => toggleEmoji(selected, emoji)),
    target,
    setTarget,
    packTitle,
    setPackTitle,
    isSaving,
    save,
  };
}
