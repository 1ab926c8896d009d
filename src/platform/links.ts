import * as WebBrowser from 'expo-web-browser';
import { Linking, Share } from 'react-native';

/** Hands an address to the program that the device has for it. */
export async function openUrl(url: string): Promise<void> {
  await Linking.openURL(url);
}

/** Whether an app of the device took the address. */
export async function openAppLink(url: string): Promise<boolean> {
  return Linking.openURL(url).then(
    () => true,
    () => false,
  );
}

/** Tells whether there was no share sheet, and the text went into the clipboard instead. */
export async function shareText(text: string): Promise<'shared' | 'copied'> {
  await Share.share({ message: text });
  return 'shared';
}

/** A page of the information site, shown inside the app. */
export async function openInAppBrowser(url: string): Promise<void> {
  await WebBrowser.openBrowserAsync(url);
}

/** Whether the person can change there what he has once refused. */
export const hasAppSettings: boolean = true;

/** The page of the system's settings that belongs to this app. */
export async function openAppSettings(): Promise<void> {
  await Linking.openSettings();
}
