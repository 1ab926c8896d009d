import { router } from 'expo-router';
import { forThisAccount } from '@/core/this-account';
import { getAccountKey, isAccountKeyElsewhere } from '@/crypto/account-key';
import { appAlert } from '@/store/alert-store';
import { createDevLogger } from '@/tools/dev-logger';

const log = createDevLogger('missing-keys');

/** In this time another device that is on hands its keys over. */
const HANDOVER_MS = 10_000;

/** A device that is merely off still has the keys, so only its owner can say that it is gone. */
export function tellKeysAreElsewhere(title: string) {
  appAlert(
    title,
    'Они остались на другом вашем устройстве. Откройте на нём Kestrup — и ключи появятся здесь. Если устройства больше нет, завершите его сеанс в разделе «Устройства».',
    [
      { text: 'Понятно', style: 'cancel' },
      { text: 'Устройства', onPress: () => router.push('/profile/devices') },
    ],
  );
}

/** After a sign-in: with a password that was reset, no copy of the keys opens. */
export async function tellMissingKeys() {
  try {
    await forThisAccount(getAccountKey()); // asks the other devices
    await forThisAccount(new Promise((resolve) => setTimeout(resolve, HANDOVER_MS)));
    if (await forThisAccount(isAccountKeyElsewhere())) tellKeysAreElsewhere('Нет ключей шифрования');
  } catch (error) {
    log('it is not known where the keys are', { error: String(error) }); // the security page tells it, too
  }
}
