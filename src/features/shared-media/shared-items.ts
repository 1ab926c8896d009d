import { Platform } from 'react-native';
import { ownUserId } from '@/core/this-account';
import { fetchAttachmentFile } from '@/features/media/fetch-file';
import { saveFileToDeviceGallery, saveFileToDeviceStorage } from '@/features/media/gallery/save-file';
import { isImageAttachment, isVideoAttachment } from '@/model/contents/attachments';
import { deletionMessage, deletionTitle } from '@/model/deletion-texts';
import type { SharedMediaEntry } from '@/model/types/groups';
import { askBefore } from '@/store/alert-store';
import { useMessageStore } from '@/store/message-store';
import { useSharedMediaSelection } from '@/store/shared-media-selection';
import { toast } from '@/store/toast';

const SAVED_PICTURE = Platform.OS === 'web' ? 'Сохранено в загрузки' : 'Сохранено в галерею';

/** The messages of the entries, each once. */
export function deleteSharedItems(entries: SharedMediaEntry[]) {
  const messages = [...new Map(entries.map((entry) => [entry.messageId, entry])).values()];
  if (messages.length === 0) return;
  const isOwn = ({ senderId }: SharedMediaEntry) => senderId === ownUserId();
  const who = { own: messages.some(isOwn), others: messages.some((message) => !isOwn(message)) };
  const remove = async () => {
    const deleted: string[] = [];
    let failure: string | null = null;
    for (const conversationId of new Set(messages.map((message) => message.conversationId))) {
      const own = messages
        .filter((message) => message.conversationId === conversationId)
        .map((message) => ({ messageId: message.messageId, isOwn: isOwn(message) }));
      const result = await useMessageStore.getState().deleteMessagesAction(conversationId, own);
      if (result.ok) deleted.push(...own.map(({ messageId }) => messageId));
      else failure = result.error || 'Не удалось удалить';
    }
    const { removeMessages, clear } = useSharedMediaSelection.getState();
    removeMessages?.(deleted);
    clear();
    if (failure) toast(failure);
  };
  askBefore(deletionTitle(messages.length), deletionMessage(who), 'Удалить', remove);
}

export async function saveSharedItem({ attachment }: SharedMediaEntry): Promise<void> {
  if (!attachment) return;
  const uri = await fetchAttachmentFile(attachment);
  if (!uri) return toast('Не удалось сохранить — не удалось скачать файл');
  const isVisual = isImageAttachment(attachment) || isVideoAttachment(attachment);
  const save = isVisual ? saveFileToDeviceGallery : saveFileToDeviceStorage;
  if (await save(uri, attachment)) toast(isVisual ? SAVED_PICTURE : 'Сохранено');
  else toast('Не удалось сохранить файл');
}

/** Not as in a date. */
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

/** As "Декабрь 2026". Empty for what is no time. */
export function formatMonthYear(time: string): string {
  const date = new Date(time);
  return Number.isNaN(date.getTime()) ? '' : `${MONTHS[date.getMonth()]} ${date.getFullYear()}`;
}
