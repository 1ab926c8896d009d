import { PROFILE_HOSTS } from '@/model/profile-links';
import { parseQrLoginPayload } from '@/model/qr-login-payload';
import { redirectSystemPath } from './deep-links';

export type ScannedCode =
  | { kind: 'sign-in'; token: string }
  /** Without a path, the link has already been handled. */
  | { kind: 'app'; path: string | null }
  | { kind: 'link' | 'text'; text: string };

const APP_HOST = new RegExp(`^(?:www\\.)?(?:${PROFILE_HOSTS})$`, 'i');

function isAppLink(text: string): boolean {
  if (/^kestrup:\/\//i.test(text)) return true;
  try {
    const { protocol, host } = new URL(text);
    return /^https?:$/.test(protocol) && APP_HOST.test(host);
  } catch {
    return false;
  }
}

export function parseScannedCode(scanned: string): ScannedCode | null {
  const text = scanned.trim();
  if (!text) return null;
  const token = parseQrLoginPayload(text);
  if (token) return { kind: 'sign-in', token };
  if (isAppLink(text)) {
    const path = redirectSystemPath({ path: text, initial: false });
    if (path === '') return { kind: 'app', path: null };
    if (path.startsWith('/') && path !== text) return { kind: 'app', path };
  }
  return { kind: /^https?:\/\//i.test(text) ? 'link' : 'text', text };
}
