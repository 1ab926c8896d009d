import { saveFileToDeviceStorage } from '@/features/media/gallery/save-file';
import { saveMediaLabel } from '@/session/desktop-shell';
import type { SavePlace } from './save-places-types';

/** Browsers only offer downloads. */
export const SAVE_PLACES: SavePlace[] = [
  {
    label: saveMediaLabel(true),
    done: 'Сохранено в загрузки',
    takes: () => true,
    save: saveFileToDeviceStorage,
  },
];
