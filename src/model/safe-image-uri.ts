import { settings } from '@/settings';
import { isDrawable, MAX_AVATAR_PIXELS } from './image-info';

const DATA_URI_PREFIX = /^data:image\/[a-z+.-]+;base64,/;
const LOCAL_URI = /^(?:blob:|file:|content:)/;

/**
 * Accepts embedded images, and those on this device or our own server. Returns null for images too large to
 * display, and for other URLs: loading one would reveal to a third party who views it, when and from where.
 */
export function safeImageUri(uri: string | null | undefined): string | null {
  if (!uri) return null;
  const prefix = DATA_URI_PREFIX.exec(uri)?.[0];
  if (prefix) return isDrawable(uri.slice(prefix.length), MAX_AVATAR_PIXELS) ? uri : null;
  return LOCAL_URI.test(uri) || uri.startsWith(`${settings.apiBaseUrl}/`) ? uri : null;
}
