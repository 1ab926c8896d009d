import { File } from 'expo-file-system';
import { startActivityAsync } from 'expo-intent-launcher';
import { makeNamedCopy } from './named-copy';
import { shareFile } from './share-file';

const GRANT_READ_ACCESS = 1;

/** In an app that the system picks, or else wherever files can be handed to. */
export async function openDocument(uri: string, name: string, mime: string): Promise<void> {
  try {
    const { contentUri } = new File(await makeNamedCopy(uri, name));
    await startActivityAsync('android.intent.action.VIEW', {
      data: contentUri,
      flags: GRANT_READ_ACCESS,
      type: mime || '*/*',
    });
  } catch {
    // No app shows this type. Where nothing can be shared either, the file just stays.
    await shareFile(uri, name, mime);
  }
}
