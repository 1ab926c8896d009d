import { useState } from 'react';
import { ImagePickerUnavailableError, pickAvatarDataUri } from '@/features/media/avatar/pick-avatar';

/**
 * Manages the avatar of something being created or edited. `onError` receives null when the error is cleared.
 */
export function useAvatarChoice(initial: string | null, onError: (text: string | null) => void) {
  const [avatar, setAvatar] = useState(initial);
  const pickAvatar = async () => {
    try {
      const picked = await pickAvatarDataUri();
      if (!picked) return;
      setAvatar(picked);
      onError(null);
    } catch (error) {
      const isMissing = error instanceof ImagePickerUnavailableError;
      onError(isMissing ? 'Выбор фото недоступен — обновите приложение.' : 'Не удалось выбрать фото.');
    }
  };
  return { avatar, setAvatar, pickAvatar };
}
