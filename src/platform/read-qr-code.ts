import { scanFromURLAsync } from 'expo-camera';

/** Returns the text of the first QR code in an image, or null if there is none. */
export async function readQrCode(uri: string): Promise<string | null> {
  const [code] = await scanFromURLAsync(uri, ['qr']);
  return code?.data ?? null;
}
