import { File } from 'expo-file-system';
import { nameOnDevice } from './device-names';
import { keepSource, lastingAddress } from './stored-files';

/** In letters of up to three bytes, of which a name may have 255. Its end tells what the file is. */
const LONGEST_NAME = 80;

/** Another app shows the name under which it gets a file, and may read it much later, when more have the same name. */
export async function makeNamedCopy(uri: string, name: string): Promise<string> {
  const own = nameOnDevice(name.slice(-LONGEST_NAME)).replace(/^\.+/, '') || 'file';
  const place = `handed-over/${new File(uri).name}/${own}`;
  await keepSource(uri, place);
  return lastingAddress(place);
}
