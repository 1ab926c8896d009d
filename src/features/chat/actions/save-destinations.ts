import { saveFileToDeviceGallery, saveFileToDeviceStorage } from '@/features/media/gallery/save-file';
import {
  isAudioAttachment,
  isImageAttachment,
  isVideoAttachment,
  isVideoNoteAttachment,
} from '@/model/contents/attachments';
import { saveMediaLabel } from '@/session/desktop-shell';
import type { SaveDestination } from './save-destinations-types';

const isVisual: SaveDestination['accepts'] = (file) =>
  isImageAttachment(file) || isVideoAttachment(file) || isVideoNoteAttachment(file);

export const SAVE_DESTINATIONS: SaveDestination[] = [
  {
    label: saveMediaLabel(/* isSavedAsFile */ false),
    successText: 'Сохранено в галерею',
    accepts: isVisual,
    save: saveFileToDeviceGallery,
  },
  {
    label: 'Сохранить в музыку',
    successText: 'Сохранено в музыку',
    accepts: isAudioAttachment,
    save: saveFileToDeviceStorage,
  },
  {
    label: 'Сохранить в загрузки',
    successText: 'Сохранено в загрузки',
    accepts: (file) => !isVisual(file) && !isAudioAttachment(file),
    save: saveFileToDeviceStorage,
  },
];
