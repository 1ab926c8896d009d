import { lazyComponent } from '@/ui/lazy-component';

/** The screen that shows a link as a QR code. */
export const ShareQr = lazyComponent(() => import('./share-qr-modal').then((file) => file.ShareQrModal));

export const formatQrHandle = (name: string) => `@${name.toUpperCase()}`;
