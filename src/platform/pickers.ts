import { getDocumentAsync } from 'expo-document-picker';
import type { ImagePickerAsset } from 'expo-image-picker';
import type { PickedFile } from './pickers-types';

/** Loaded when it is needed: in a build without it, only this fails. */
const imagePicker = (): typeof import('expo-image-picker') => require('expo-image-picker');

/**
 * Nothing when the person has changed his mind. The addresses are to be copied: the picker's own copying would stop the
 * whole app meanwhile.
 */
export async function pickDocuments(): Promise<PickedFile[]> {
  const { assets } = await getDocumentAsync({ multiple: true, copyToCacheDirectory: false, base64: false });
  return (assets ?? []).map(({ uri, mimeType: mime, name }) => ({ uri, mime, name }));
}

/** Its own address: whoever takes the file makes a copy. */
export async function pickSound(): Promise<PickedFile | null> {
  const { assets } = await getDocumentAsync({ type: 'audio/*', copyToCacheDirectory: false, base64: false });
  const [sound] = assets ?? [];
  return sound ? { uri: sound.uri, mime: sound.mimeType, name: sound.name, size: sound.size } : null;
}

export const pickPictures = (atMost: number) => pickFromLibrary(['images'], atMost);

/** Videos always have their type. */
export const pickPicturesAndVideos = (atMost: number) => pickFromLibrary(['images', 'videos'], atMost);

/** As they are: any other quality would write them anew, GIFs without their motion. */
async function pickFromLibrary(mediaTypes: ('images' | 'videos')[], atMost: number) {
  const { assets } = await imagePicker().launchImageLibraryAsync({
    mediaTypes,
    allowsMultipleSelection: atMost > 1,
    selectionLimit: atMost,
    quality: 1,
  });
  return (assets ?? []).map(takePicture);
}

/** The person chooses a square of it. */
export async function pickSquarePicture(): Promise<PickedFile | null> {
  const { assets } = await imagePicker().launchImageLibraryAsync({
    mediaTypes: ['images'],
    allowsEditing: true,
    aspect: [1, 1],
    quality: 1,
  });
  return assets?.[0] ? takePicture(assets[0]) : null;
}

export function takePicture(asset: ImagePickerAsset): PickedFile {
  const { uri, type, fileName: name, width, height } = asset;
  const mime = asset.mimeType ?? (type === 'video' ? 'video/mp4' : undefined);
  return { uri, mime, name, width, height };
}
