import { File } from 'expo-file-system';
import { sanitizeFileName } from './sanitize-file-name';
import { getPersistentFileUri, importFile } from './stored-files';

/** In characters of up to three bytes, of which a name may have 255. Its end shows the file type. */
const MAX_NAME_LENGTH = 80;

/**
 * Copies a file under the name that other apps display. They may read the copy much later, when other files
 * have the same name.
 */
export async function makeNamedCopy(uri: string, name: string): Promise<string> {
  const safeName = sanitizeFileName(name.slice(-MAX_NAME_LENGTH)).replace(/^\.+/, '') || 'file';
  const storedName = `handed-over/${new File(uri).name}/${safeName}`;
  await importFile(uri, storedName);
  return getPersistentFileUri(storedName);
}
