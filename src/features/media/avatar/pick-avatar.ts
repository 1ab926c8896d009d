import { rememberAvatarFull } from '@/api/profile-cache';
import { createAccountCheck } from '@/core/current-account';
import type { AvatarSet } from '@/model/types/media';
import { hasImageModules } from '@/platform/image-modules';
import { pickImages } from '@/platform/pickers';
import { useAvatarCropStore } from '@/store/viewer-stores';

export class ImagePickerUnavailableError extends Error {
  constructor() {
    super('a required native image module is not available in this build');
    this.name = 'ImagePickerUnavailableError';
  }
}

/** Lets the user pick and crop an avatar for themselves, a group or a space. Returns null if they cancel. */
export async function pickAvatarSet(): Promise<AvatarSet | null> {
  if (!hasImageModules()) throw new ImagePickerUnavailableError();
  const isSameAccount = createAccountCheck();
  const [image] = await pickImages(1);
  if (!image || !isSameAccount()) return null;
  const avatars = await useAvatarCropStore.getState().open(image.uri);
  // Remembered so that whatever uploads the small avatar can include the large one.
  if (avatars) rememberAvatarFull(avatars.avatar, avatars.avatarFull);
  return avatars;
}

export const pickAvatarDataUri = async (): Promise<string | null> => (await pickAvatarSet())?.avatar ?? null;
