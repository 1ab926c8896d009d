import { useState } from 'react';
import { ImagePickerUnavailableError, pickAvatarDataUri } from '@/features/media/avatar/pick-avatar';

/** Manages the avatar of something being created or edited. `onError(null)` clears the error. */
export function useAvatarChoice(initial: string | null, onError: (text: string | null) => void) {
  const [avatar, setAvatar] = useState(initial);
  const pickAvatar = async () => {
    try {
      const dataUri = await pickAvatarDataUri();
      if (!dataUri) return;
      setAvatar(dataUri);
      onError(null);
    } catch (error) {
      const isUnavailable = error instanceof ImagePickerUnavailableError;
      onError(isUnavailable ? 'Выбор фото недоступен — обновите приложение.' : 'Не удалось выбрать фото.');
    }
  };
  return { avatar, setAvatar, pickAvatar };
}
