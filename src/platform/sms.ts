import { startActivityAsync } from 'expo-intent-launcher';

/** The programs that send texts, the plainest last. */
const PROGRAMS = [
  'com.google.android.apps.messaging',
  'com.samsung.android.messaging',
  'com.android.mms',
  undefined,
];

/** Opens a new text message; the person sends or leaves it. False: nothing on this device writes any. */
export async function writeSms(phone: string, text: string): Promise<boolean> {
  for (const packageName of PROGRAMS) {
    try {
      await startActivityAsync('android.intent.action.SENDTO', {
        data: `smsto:${phone}`,
        extra: { sms_body: text },
        packageName,
      });
      return true;
    } catch {
      // not installed
    }
  }
  return false;
}
