import { scanFromURLAsync } from 'expo-camera';

/** The text of the first QR code in a picture; null without one. */
export async function readQrPicture(uri: string): Promise<string | null> {
  const [code] = await scanFromURLAsync(uri, ['qr']);
  return code?.data ?? null;
}
