import { getDocumentAsync } from 'expo-document-picker';
import type { ImagePickerAsset } from 'expo-image-picker';
import type { PickedFile } from './pickers-types';

/** Loaded on demand, so that a build without the module lacks only this feature. */
const loadImagePicker = (): typeof import('expo-image-picker') => require('expo-image-picker');

/**
 * Returns nothing if the user cancels. Callers have to copy the files, because the picker's own copying would
 * freeze the whole app.
 */
export async function pickDocuments(): Promise<PickedFile[]> {
  const { assets } = await getDocumentAsync({ multiple: true, copyToCacheDirectory: false, base64: false });
  return (assets ?? []).map(({ uri, mimeType: mime, name }) => ({ uri, mime, name }));
}

/** Returns the original URI. Callers have to copy the file. */
export async function pickSound(): Promise<PickedFile | null> {
  const { assets } = await getDocumentAsync({ type: 'audio/*', copyToCacheDirectory: false, base64: false });
  const [sound] = assets ?? [];
  return sound ? { uri: sound.uri, mime: sound.mimeType, name: sound.name, size: sound.size } : null;
}

export const pickImages = (maxCount: number) => pickFromLibrary(['images'], maxCount);

/** Videos always have a MIME type. */
export const pickImagesAndVideos = (maxCount: number) => pickFromLibrary(['images', 'videos'], maxCount);

/** Returns the original files: any other quality would re-encode them, and GIFs would lose their motion. */
async function pickFromLibrary(mediaTypes: ('images' | 'videos')[], maxCount: number) {
  const { assets } = await loadImagePicker().launchImageLibraryAsync({
    mediaTypes,
    allowsMultipleSelection: maxCount > 1,
    selectionLimit: maxCount,
    quality: 1,
  });
  return (assets ?? []).map(toPickedFile);
}

/** Lets the user choose a square part of the image. */
export async function pickSquareImage(): Promise<PickedFile | null> {
  const { assets } = await loadImagePicker().launchImageLibraryAsync({
    mediaTypes: ['images'],
    allowsEditing: true,
    aspect: [1, 1],
    quality: 1,
  });
  return assets?.[0] ? toPickedFile(assets[0]) : null;
}

export function toPickedFile(asset: ImagePickerAsset): PickedFile {
  const { uri, type, fileName: name, width, height } = asset;
  const mime = asset.mimeType ?? (type === 'video' ? 'video/mp4' : undefined);
  return { uri, mime, name, width, height };
}
