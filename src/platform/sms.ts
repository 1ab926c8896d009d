import { startActivityAsync } from 'expo-intent-launcher';

/** Apps that send text messages, the most basic one last. */
const SMS_APPS = [
  'com.google.android.apps.messaging',
  'com.samsung.android.messaging',
  'com.android.mms',
  undefined,
];

/** Opens a new text message, which the user sends or discards. Returns false if no app can write one. */
export async function composeSms(phone: string, text: string): Promise<boolean> {
  for (const packageName of SMS_APPS) {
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
