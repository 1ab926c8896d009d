import { setClipboard } from './clipboard';

/** Hands an address to the browser; a page opens beside ours and learns nothing of it. */
export async function openUrl(url: string): Promise<void> {
  if (/^https?:/i.test(url)) window.open(url, '_blank', 'noopener,noreferrer');
  else window.location.assign(url);
}

/** A browser does not tell whether somebody took the address: nobody is asked. */
export const openAppLink = async (_url: string): Promise<boolean> => false;

/** Tells whether there was no share sheet, and the text went into the clipboard instead. */
export async function shareText(text: string): Promise<'shared' | 'copied'> {
  if (!navigator.share) {
    await setClipboard(text);
    return 'copied';
  }
  try {
    await navigator.share({ text });
  } catch (error) {
    if ((error as Error).name !== 'AbortError') throw error; // closing the sheet is no failure
  }
  return 'shared';
}

export const openInAppBrowser = openUrl;

export const hasAppSettings: boolean = false;

/** A page cannot open the browser's settings, but it can ask once more. */
export async function openAppSettings(): Promise<void> {
  if (typeof Notification !== 'undefined') await Notification.requestPermission();
}
