import { File } from 'expo-file-system';
import { sanitizeFileName } from './sanitize-file-name';
import { getPersistentFileUri, importFile } from './stored-files';

/**
 * File names are limited to 255 bytes, and a character takes up to three. The end of a longer name is kept,
 * because it has the extension.
 */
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
