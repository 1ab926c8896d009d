import { settings } from '@/settings';

/** Drawn from an address that a stranger chose, a picture would tell him who looks, when and from where. */
const OF_THIS_DEVICE = /^(?:data:image\/|blob:|file:|content:)/;

/** The picture itself, one of this device, or one of our own server; null for any other address. */
export function harmlessPicture(uri: string | null | undefined): string | null {
  if (!uri) return null;
  return OF_THIS_DEVICE.test(uri) || uri.startsWith(`${settings.apiBaseUrl}/`) ? uri : null;
}
