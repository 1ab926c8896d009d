import { Platform } from 'react-native';
import { shareFile } from '@/platform/share-file';
import { useMediaToastStore } from '@/store/media-toast-store';
import { copyImageToClipboard, saveFileToDeviceGallery } from '../gallery/save-file';

const SAVED = Platform.OS === 'web' ? 'Сохранено в загрузки' : 'Изображение сохранено в галерею';

const tell = (text: string) => useMediaToastStore.getState().show(text);

export async function copyPicture(uri: string) {
  tell((await copyImageToClipboard(uri)) ? 'Картинка скопирована' : 'Не удалось скопировать картинку');
}

export async function savePicture(uri: string, file: { name: string; mime: string }) {
  tell((await saveFileToDeviceGallery(uri, file)) ? SAVED : 'Не удалось сохранить изображение');
}

export const sharePicture = (uri: string, { name, mime }: { name: string; mime: string }) =>
  shareFile(uri, name, mime);
