import { router } from 'expo-router';
import { parseScannedCode } from './scanned-code';

/** Opens a link to a page of the app. Returns false for other links, and for one that signs in a device. */
export function openAppLink(link: string): boolean {
  const code = parseScannedCode(link);
  if (code?.kind !== 'app') return false;
  if (code.path) router.push(code.path);
  return true;
}
