import { fetchedLater } from '@/ui/fetched-later';

/** The screen that shows a link as a QR code. */
export const ShareQr = fetchedLater(() => import('./share-qr-modal').then((file) => file.ShareQrModal));

export const handleLabel = (name: string) => `@${name.toUpperCase()}`;
