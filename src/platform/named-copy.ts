import { File } from 'expo-file-system';
import { sanitizeFileName } from './sanitize-file-name';
import { getPersistentFileUri, importFile } from './stored-files';

/** In characters of up to three bytes, of which a name may have 255. Its end shows the file type. */
const LONGEST_NAME = 80;

/**
 * Copies a file under the name that other apps display. They may read the copy much later, when other files
 * have the same name.
 */
export async function makeNamedCopy(uri: string, name: string): Promise<string> {
  const own = sanitizeFileName(name.slice(-LONGEST_NAME)).replace(/^\.+/, '') || 'file';
  const place = `handed-over/${new File(uri).name}/${own}`;
  await importFile(uri, place);
  return getPersistentFileUri(place);
}
