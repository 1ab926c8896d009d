import { File } from 'expo-file-system';
import { startActivityAsync } from 'expo-intent-launcher';
import { makeNamedCopy } from './named-copy';
import { shareFile } from './share-file';

const GRANT_READ_ACCESS = 1;

/** Opens the file in an app that the system chooses, or else offers to share it. */
export async function openDocument(uri: string, name: string, mime: string): Promise<void> {
  try {
    const { contentUri } = new File(await makeNamedCopy(uri, name));
    await startActivityAsync('android.intent.action.VIEW', {
      data: contentUri,
      flags: GRANT_READ_ACCESS,
      type: mime || '*/*',
    });
  } catch {
    // No app can open this type. If sharing is not possible either, nothing happens.
    await shareFile(uri, name, mime);
  }
}
