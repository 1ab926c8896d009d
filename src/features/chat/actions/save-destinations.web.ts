import { saveFileToDeviceStorage } from '@/features/media/gallery/save-file';
import { saveMediaLabel } from '@/session/desktop-shell';
import type { SaveDestination } from './save-destinations-types';

/** Browsers only offer downloads. */
export const SAVE_DESTINATIONS: SaveDestination[] = [
  {
    label: saveMediaLabel(/* isSavedAsFile */ true),
    successText: 'Сохранено в загрузки',
    accepts: () => true,
    save: saveFileToDeviceStorage,
  },
];
