import { settings } from '@/settings';
import { isDrawable, MAX_AVATAR_PIXELS } from './image-info';

const CARRIED = /^data:image\/[a-z+.-]+;base64,/;
const OF_THIS_DEVICE = /^(?:blob:|file:|content:)/;

/**
 * Accepts embedded images, and those on this device or our own server. Returns null for images too large to
 * display, and for other URLs: loading one would tell a stranger who views it, when and from where.
 */
export function safeImageUri(uri: string | null | undefined): string | null {
  if (!uri) return null;
  const carried = CARRIED.exec(uri)?.[0];
  if (carried) return isDrawable(uri.slice(carried.length), MAX_AVATAR_PIXELS) ? uri : null;
  return OF_THIS_DEVICE.test(uri) || uri.startsWith(`${settings.apiBaseUrl}/`) ? uri : null;
}
