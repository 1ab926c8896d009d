import { Platform } from 'react-native';
import { fetchAttachmentFile } from '@/features/media/fetch-file';
import { saveFileToDeviceGallery, saveFileToDeviceStorage } from '@/features/media/gallery/save-file';
import { isImageAttachment, isVideoAttachment } from '@/model/contents/attachments';
import type { SharedMediaEntry } from '@/model/types/groups';
import { toast } from '@/store/toast';

const SAVED_MEDIA_TEXT = Platform.OS === 'web' ? 'Сохранено в загрузки' : 'Сохранено в галерею';

export async function saveSharedItem({ attachment }: SharedMediaEntry): Promise<void> {
  if (!attachment) return;
  const uri = await fetchAttachmentFile(attachment);
  if (!uri) return toast('Не удалось сохранить — не удалось скачать файл');
  const isVisual = isImageAttachment(attachment) || isVideoAttachment(attachment);
  const save = isVisual ? saveFileToDeviceGallery : saveFileToDeviceStorage;
  if (await save(uri, attachment)) toast(isVisual ? SAVED_MEDIA_TEXT : 'Сохранено');
  else toast('Не удалось сохранить файл');
}

/** In the nominative case, unlike the months in a date. */
const MONTHS = [
  'Январь',
  'Февраль',
  'Март',
  'Апрель',
  'Май',
  'Июнь',
  'Июль',
  'Август',
  'Сентябрь',
  'Октябрь',
  'Ноябрь',
  'Декабрь',
];

/** Formats a time as "Декабрь 2026"; empty for an invalid one. */
export function formatMonthYear(time: string): string {
  const date = new Date(time);
  return Number.isNaN(date.getTime()) ? '' : `${MONTHS[date.getMonth()]} ${date.getFullYear()}`;
}
