import { rememberAvatarFull } from '@/api/profile-cache';
import type { AvatarSet } from '@/model/types/media';
import { pickPictures } from '@/platform/pickers';
import { hasPictureModules } from '@/platform/picture-modules';
import { useAvatarCropStore } from '@/store/viewer-stores';

export class ImagePickerUnavailableError extends Error {
  constructor() {
    super('a required native image module is not available in this build');
    this.name = 'ImagePickerUnavailableError';
  }
}

/** Lets the user pick and crop an avatar for themselves, a group or a space. Returns null if they cancel. */
export async function pickAvatarSet(): Promise<AvatarSet | null> {
  if (!hasPictureModules()) throw new ImagePickerUnavailableError();
  const [picture] = await pickPictures(1);
  if (!picture) return null;
  const pictures = await useAvatarCropStore.getState().open(picture.uri);
  // Remembered so that whatever uploads the small avatar can include the large one.
  if (pictures) rememberAvatarFull(pictures.avatar, pictures.avatarFull);
  return pictures;
}

export const pickAvatarDataUri = async (): Promise<string | null> => (await pickAvatarSet())?.avatar ?? null;
