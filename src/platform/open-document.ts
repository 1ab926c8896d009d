import { File } from 'expo-file-system';
import { startActivityAsync } from 'expo-intent-launcher';
import { isAvailableAsync, shareAsync } from 'expo-sharing';

const GRANT_READ_ACCESS = 1;

/** In an app that the system picks, or else wherever files can be handed to. */
export async function openDocument(uri: string, _name: string, mime: string): Promise<void> {
  try {
    const { contentUri } = new File(uri);
    await startActivityAsync('android.intent.action.VIEW', {
      data: contentUri,
      flags: GRANT_READ_ACCESS,
      type: mime || '*/*',
    });
  } catch {
    // No app shows this type. Where nothing can be shared either, the file just stays.
    if (await isAvailableAsync()) await shareAsync(uri, { mimeType: mime });
  }
}
