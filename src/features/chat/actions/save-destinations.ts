import { saveFileToDeviceGallery, saveFileToDeviceStorage } from '@/features/media/gallery/save-file';
import {
  isAudioAttachment,
  isImageAttachment,
  isVideoAttachment,
  isVideoNoteAttachment,
} from '@/model/contents/attachments';
import { saveMediaLabel } from '@/session/desktop-shell';
import type { SaveDestination } from './save-destinations-types';

const isVisual: SaveDestination['takes'] = (file) =>
  isImageAttachment(file) || isVideoAttachment(file) || isVideoNoteAttachment(file);

export const SAVE_DESTINATIONS: SaveDestination[] = [
  {
    label: saveMediaLabel(false),
    done: 'Сохранено в галерею',
    takes: isVisual,
    save: saveFileToDeviceGallery,
  },
  {
    label: 'Сохранить в музыку',
    done: 'Сохранено в музыку',
    takes: isAudioAttachment,
    save: saveFileToDeviceStorage,
  },
  {
    label: 'Сохранить в загрузки',
    done: 'Сохранено в загрузки',
    takes: (file) => !isVisual(file) && !isAudioAttachment(file),
    save: saveFileToDeviceStorage,
  },
];
