import { isAvailableAsync, shareAsync } from 'expo-sharing';
import { makeNamedCopy } from './named-copy';

export const canShareFiles = (): boolean => true;

/** Offers the file to other apps, if there are any that accept files. */
export async function shareFile(uri: string, name: string, mime: string): Promise<void> {
  if (await isAvailableAsync()) await shareAsync(await makeNamedCopy(uri, name), { mimeType: mime });
}
