import { isAvailableAsync, shareAsync } from 'expo-sharing';

export const canShareFiles = (): boolean => true;

/** Offers it to the other apps, where there are any that take files. */
export async function shareFile(uri: string, _name: string, mime: string): Promise<void> {
  if (await isAvailableAsync()) await shareAsync(uri, { mimeType: mime });
}
