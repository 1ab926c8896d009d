import { setClipboard } from './clipboard';

/** Opens a URL in the browser. Web pages open in a new tab, which learns nothing about ours. */
export async function openUrl(url: string): Promise<void> {
  if (/^https?:/i.test(url)) window.open(url, '_blank', 'noopener,noreferrer');
  else window.location.assign(url);
}

/** Browsers do not report whether an app opened the URL, so this does not try. */
export const openAppLink = async (_url: string): Promise<boolean> => false;

/** Returns "copied" if there was no share sheet and the text was copied to the clipboard instead. */
export async function shareText(text: string): Promise<'shared' | 'copied'> {
  if (!navigator.share) {
    await setClipboard(text);
    return 'copied';
  }
  try {
    await navigator.share({ text });
  } catch (error) {
    if ((error as Error).name !== 'AbortError') throw error; // closing the share sheet is not an error
  }
  return 'shared';
}

export const openInAppBrowser = openUrl;

export const hasAppSettings: boolean = false;

/** A page cannot open the browser's settings, but it can request the permission again. */
export async function openAppSettings(): Promise<void> {
  if (typeof Notification !== 'undefined') await Notification.requestPermission();
}
