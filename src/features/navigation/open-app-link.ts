import { router } from 'expo-router';
import { readScannedCode } from './scanned-code';

/** Follows a link to a page of the app. False for all others, and for one that would sign another device in. */
export function openAppLink(link: string): boolean {
  const code = readScannedCode(link);
  if (code?.kind !== 'app') return false;
  if (code.path) router.push(code.path);
  return true;
}
