import { router } from 'expo-router';
import { rejectIfAccountChanged } from '@/core/current-account';
import { getAccountKey, isAccountKeyElsewhere } from '@/crypto/account-key';
import { appAlert } from '@/store/alert-store';
import { createDevLogger } from '@/tools/dev-logger';

const log = createDevLogger('missing-keys');

/** Time for another online device to transfer its keys. */
const KEY_TRANSFER_TIMEOUT_MS = 10_000;

/** Explains how to get the keys. Only the user knows whether the other device still exists. */
export function alertKeysOnOtherDevice(title: string) {
  appAlert(
    title,
    'Они остались на другом вашем устройстве. Откройте на нём Kestrup — и ключи появятся здесь. Если устройства больше нет, завершите его сеанс в разделе «Устройства».',
    [
      { text: 'Понятно', style: 'cancel' },
      { text: 'Устройства', onPress: () => router.push('/profile/devices') },
    ],
  );
}

/** Alerts the user if the keys are missing: after a password reset no key backup can be decrypted. */
export async function alertMissingKeys() {
  try {
    await rejectIfAccountChanged(getAccountKey().catch(() => null)); // requests them from the other devices
    await rejectIfAccountChanged(new Promise((resolve) => setTimeout(resolve, KEY_TRANSFER_TIMEOUT_MS)));
    if (await rejectIfAccountChanged(isAccountKeyElsewhere()))
      alertKeysOnOtherDevice('Нет ключей шифрования');
  } catch (error) {
    log('checking for missing keys failed', { error: String(error) }); // the security page reports it, too
  }
}
