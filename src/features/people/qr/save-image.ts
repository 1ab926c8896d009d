import { saveFileToDeviceGallery } from '@/features/media/gallery/save-file';
import { platformKind } from '@/platform/device-info';
import { saveBase64Png } from '@/platform/image-processing';
import { appAlert } from '@/store/alert-store';

const FAILED = 'Не удалось сохранить QR-код';

const qrFileName = (label: string) => `qr-${label.replace(/[^a-zA-Z0-9._-]/g, '') || 'kestrup'}.png`;

export async function saveImage(render: () => Promise<string> | undefined, label: string): Promise<void> {
  try {
    const png = await render();
    if (!png) throw new Error('nothing drawn');
    const { uri } = await saveBase64Png(png);
    const isSaved = await saveFileToDeviceGallery(uri, { name: qrFileName(label), mime: 'image/png' });
    if (!isSaved) appAlert(FAILED, 'Проверьте доступ к галерее.');
    // Web pages have no gallery: there it is a download.
    else appAlert(platformKind === 'web' ? 'QR-код сохранён в загрузки' : 'QR-код сохранён в галерею');
  } catch {
    appAlert(FAILED, 'Попробуйте ещё раз.');
  }
}
