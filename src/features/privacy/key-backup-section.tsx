import { useFocusEffect } from 'expo-router';
import { useCallback, useState } from 'react';
import { ActivityIndicator, View } from 'react-native';
import { createAccountCheck } from '@/core/current-account';
import {
  backUpAccountKeyNow,
  getPasswordBackupStatus,
  isAccountKeyElsewhere,
  waitForPasswordBackup,
} from '@/crypto/account-key';
import { alertKeysOnOtherDevice } from '@/features/auth/missing-keys';
import { appAlert } from '@/store/alert-store';
import { Card } from '@/ui/cards';
import { SectionLabel } from '@/ui/section-label';
import { SettingsRow } from '@/ui/settings-row';
import { usePageQuery } from '@/ui/use-page-query';
import { VerifyPasswordSheet } from './verify-password-sheet';

/** Hidden until the server reports that it supports key backups. */
export function KeyBackupSection() {
  // The keys may have arrived while the devices screen was open, and are then backed up a moment later.
  const { value: status, reload } = usePageQuery('backup', getPasswordBackupStatus);
  useFocusEffect(useCallback(() => void waitForPasswordBackup().then(reload), [reload]));
  const [isPasswordSheetOpen, setPasswordSheetOpen] = useState(false);
  const [busy, setBusy] = useState(false);

  const backUp = async () => {
    setPasswordSheetOpen(false);
    setBusy(true);
    const isSameAccount = createAccountCheck();
    const isBackedUp = await backUpAccountKeyNow().catch(() => false);
    const areKeysElsewhere = !isBackedUp && (await isAccountKeyElsewhere().catch(() => false));
    setBusy(false);
    if (!isSameAccount()) return;
    if (areKeysElsewhere) alertKeysOnOtherDevice('Ключей шифрования здесь ещё нет');
    else if (!isBackedUp) {
      appAlert('Не получилось', 'Ключи шифрования на этом устройстве ещё не готовы. Попробуйте чуть позже.');
    }
    await reload();
  };

  if (!status?.supported) return null;
  return (
    <View>
      <SectionLabel>Резервная копия ключей</SectionLabel>
      <Card>
        <SettingsRow
          title={status.enabled ? 'Включена' : 'Включить'}
          subtitle={
            status.enabled
              ? 'Ключи защищены вашим паролем. На новом устройстве переписка откроется сразу после входа.'
              : 'Введите пароль, чтобы на новом устройстве переписка открывалась сразу после входа.'
          }
          right={busy ? <ActivityIndicator size="small" /> : null}
          onPress={status.enabled || busy ? undefined : () => setPasswordSheetOpen(true)}
        />
      </Card>
      <VerifyPasswordSheet
        visible={isPasswordSheetOpen}
        title="Подтвердите пароль"
        onVerified={backUp}
        onCancel={() => setPasswordSheetOpen(false)}
      />
    </View>
  );
}
