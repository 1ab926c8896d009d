import { isAvailableAsync, shareAsync } from 'expo-sharing';
import { makeNamedCopy } from './named-copy';

export const canShareFiles = (): boolean => true;

/** Offers it to the other apps, where there are any that take files. */
export async function shareFile(uri: string, name: string, mime: string): Promise<void> {
  if (await isAvailableAsync()) await shareAsync(await makeNamedCopy(uri, name), { mimeType: mime });
}
