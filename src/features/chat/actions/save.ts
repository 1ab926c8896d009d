import { fetchAttachmentFile } from '@/features/media/fetch-file';
import { copyImageToClipboard, isCopyImageAvailable } from '@/features/media/gallery/save-file';
import { isImageAttachment, type MessageAttachment } from '@/model/contents/attachments';
import type { MessageRow } from '@/model/types/timeline';
import { toast } from '@/store/toast';
import type { ChatView } from '../chat-view';
import { closeMessageMenu } from './open-menu';
import type { SaveDestination } from './save-destinations-types';

/** Saves files one after another, downloading those that are not on this device. */
export async function saveFiles(
  view: ChatView,
  { successText, save }: SaveDestination,
  files: MessageAttachment[],
): Promise<void> {
  closeMessageMenu(view);
  let fetchedCount = 0;
  let savedCount = 0;
  for (const file of files) {
    const uri = await fetchAttachmentFile(file);
    if (!uri) continue;
    fetchedCount += 1;
    if (await save(uri, file)) savedCount += 1;
  }
  if (savedCount > 0)
    toast(files.length > 1 ? `${successText} (${savedCount} из ${files.length})` : successText);
  else
    toast(fetchedCount > 0 ? 'Не удалось сохранить файл' : 'Не удалось сохранить — не удалось скачать файл');
}

export const canCopyImage = ({ attachments }: MessageRow): boolean =>
  isCopyImageAvailable() && attachments.some(isImageAttachment);

/** Copies the image on which the menu was opened, or else the first one. */
export async function copyMessageImage(view: ChatView, { attachments }: MessageRow): Promise<void> {
  const { menu } = view.store.getState();
  closeMessageMenu(view);
  const images = attachments.filter(isImageAttachment);
  const image = images.find(({ attachmentId }) => attachmentId === menu?.imageId) ?? images[0];
  const isCopied = image ? await copyImageToClipboard(fetchAttachmentFile(image)) : false;
  toast(isCopied ? 'Картинка скопирована' : 'Не удалось скопировать картинку');
}
