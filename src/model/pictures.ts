import { settings } from '@/settings';
import { isDrawable, PORTRAIT_PIXELS } from './picture-sides';

const CARRIED = /^data:image\/[a-z+.-]+;base64,/;
const OF_THIS_DEVICE = /^(?:blob:|file:|content:)/;

/**
 * The picture itself, one of this device, or one of our own server. Null for one too large to be drawn, and for any
 * other address: drawn from what a stranger chose, it would tell him who looks, when and from where.
 */
export function harmlessPicture(uri: string | null | undefined): string | null {
  if (!uri) return null;
  const carried = CARRIED.exec(uri)?.[0];
  if (carried) return isDrawable(uri.slice(carried.length), PORTRAIT_PIXELS) ? uri : null;
  return OF_THIS_DEVICE.test(uri) || uri.startsWith(`${settings.apiBaseUrl}/`) ? uri : null;
}
