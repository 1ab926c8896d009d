import { getDocumentAsync } from 'expo-document-picker';
import { launchImageLibraryAsync } from 'expo-image-picker';
import { rememberFile } from './picked-files';
import type { PickedFile } from './pickers-types';

/** Nothing when the person has changed his mind. */
export async function pickDocuments(): Promise<PickedFile[]> {
  const { assets } = await getDocumentAsync({ multiple: true, copyToCacheDirectory: true, base64: false });
  return (assets ?? []).map(({ uri, mimeType: mime, name, file }) => {
    rememberFile(uri, file);
    return { uri, mime, name };
  });
}

export async function pickPictures(atMost: number): Promise<PickedFile[]> {
  const { assets } = await launchImageLibraryAsync({
    mediaTypes: ['images'],
    allowsMultipleSelection: true,
    selectionLimit: atMost,
    quality: 0.7,
  });
  return (assets ?? []).map(({ uri, mimeType: mime, fileName: name, width, height, file }) => {
    rememberFile(uri, file);
    return { uri, mime, name, width, height };
  });
}
