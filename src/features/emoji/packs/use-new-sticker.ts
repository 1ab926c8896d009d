import { useEffect, useEffectEvent, useState } from 'react';
import { pickSquarePicture } from '@/platform/pickers';
import { isDrawable } from '@/platform/pickers-types';
import { encodeSquareAsText } from '@/platform/pictures';
import { appAlert } from '@/store/alert-store';
import { useStickersStore } from '@/store/stickers-store';
import { toast } from '@/store/toast';
import { useGoBackFromHere } from '@/ui/back-button';
import { useUnsavedScreen } from '@/ui/unsaved';
import { toggleEmoji } from './sticker-emojis';
import { useFreshPacks } from './use-fresh-packs';

/** Target of a sticker that gets a new pack. */
export const NEW_PACK = 'new';

const STICKER_SIDE = 512;

const firstOwnPack = () => useStickersStore.getState().packs.find(({ isOwn }) => isOwn)?.id ?? NEW_PACK;

/** The image, emoji and pack of a sticker being created. */
export function useNewSticker() {
  const goBack = useGoBackFromHere();
  const [picture, setPicture] = useState<string | null>(null);
  const [emojis, setEmojis] = useState<string[]>([]);
  const [target, setTarget] = useState(firstOwnPack);
  const [title, setTitle] = useState('');
  const [isSaving, setSaving] = useState(false);
  const letGo = useUnsavedScreen(picture !== null || title.trim() !== '');

  const pickPicture = async () => {
    const picked = await pickSquarePicture().catch(() => null); // an unreadable image counts as not chosen
    if (!picked) return false;
    if (isDrawable(picked)) setPicture(picked.uri);
    else toast('Не удалось загрузить изображение');
    return true;
  };
  const begin = useEffectEvent(async () => {
    if (!(await pickPicture())) goBack();
  });
  useFreshPacks();
  useEffect(() => void begin(), []);

  async function targetId(): Promise<string> {
    if (target !== NEW_PACK) return target;
    const { id } = await useStickersStore.getState().createPack(title.trim());
    setTarget(id); // if the sticker fails, the next attempt reuses its pack
    return id;
  }

  async function save() {
    if (!picture) return;
    if (emojis.length === 0) {
      return appAlert('Выберите эмодзи', 'Хотя бы один — по нему стикер найдётся в поиске.');
    }
    if (target === NEW_PACK && !title.trim()) {
      return appAlert('Название набора', 'Введите название нового набора.');
    }
    setSaving(true);
    try {
      const image = await encodeSquareAsText(picture, STICKER_SIDE);
      if (!image) throw new Error('the image could not be encoded');
      await useStickersStore.getState().addSticker(await targetId(), image, emojis.join(''));
      letGo();
      goBack();
    } catch {
      appAlert('Не удалось сохранить', 'Проверьте соединение и попробуйте ещё раз.');
    }
    setSaving(false);
  }

  return {
    picture,
    pickPicture,
    emojis,
    toggleEmoji: (emoji: string) => setEmojis((chosen) => toggleEmoji(chosen, emoji)),
    target,
    setTarget,
    title,
    setTitle,
    isSaving,
    save,
  };
}
