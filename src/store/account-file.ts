import { getActiveAccountScope, sanitizeAccountScope } from '@/core/account-scope';
import { documentPath } from '@/platform/files';

/** The path of a small JSON file that belongs to whoever is signed in now. */
export const accountFilePath = (name: string): string =>
  documentPath(`${name}-${sanitizeAccountScope(getActiveAccountScope() ?? '')}.json`);
