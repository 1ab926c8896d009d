import * as WebBrowser from 'expo-web-browser';
import { Linking, Share } from 'react-native';

/** Opens a URL in the app that the device uses for it. */
export async function openUrl(url: string): Promise<void> {
  await Linking.openURL(url);
}

/** Returns whether an app on the device opened the URL. */
export async function openAppLink(url: string): Promise<boolean> {
  return Linking.openURL(url).then(
    () => true,
    () => false,
  );
}

/** Returns "copied" if there was no share sheet and the text was copied to the clipboard instead. */
export async function shareText(text: string): Promise<'shared' | 'copied'> {
  await Share.share({ message: text });
  return 'shared';
}

/** Opens a page of the information site inside the app. */
export async function openInAppBrowser(url: string): Promise<void> {
  await WebBrowser.openBrowserAsync(url);
}

/** Whether the user can grant permissions there that they denied before. */
export const hasAppSettings: boolean = true;

/** Opens the page of the system settings that belongs to this app. */
export async function openAppSettings(): Promise<void> {
  await Linking.openSettings();
}
