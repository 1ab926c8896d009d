import { useEffect, useState } from 'react';
import { ActivityIndicator } from 'react-native';
import { appAlert } from '@/store/alert-store';
import { useAppLockStore } from '@/store/app-lock-store';
import { Card, CardDivider } from '@/ui/cards';
import { SettingsRow } from '@/ui/settings-row';
import { Toggle } from '@/ui/toggle';
import { PinSetupSheet } from './pin-setup-sheet';
import { VerifyPasswordSheet } from './verify-password-sheet';

/** A change that is waiting for the account password. */
type PendingChange = 'enable-pin' | 'disable-pin' | 'enable-biometrics' | 'disable-biometrics';

/** For failures to save a change: the switches still show the old state. */
const ignoreFailure = () => {};

export function AppLockSection() {
  const { pinEnabled, biometricEnabled, biometricAvailable, refreshBiometricAvailability } =
    useAppLockStore();
  const [pendingChange, setPendingChange] = useState<PendingChange | null>(null);
  const [isChoosingPin, setChoosingPin] = useState(false);
  const [isPrompting, setPrompting] = useState(false);

  useEffect(() => {
    void refreshBiometricAvailability();
  }, [refreshBiometricAvailability]);

  const enableBiometrics = async () => {
    const { authenticateWithBiometrics, setBiometricEnabled } = useAppLockStore.getState();
    setPrompting(true);
    const confirmed = await authenticateWithBiometrics().catch(() => false);
    setPrompting(false);
    if (confirmed) await setBiometricEnabled(true).catch(ignoreFailure);
    else appAlert('Не удалось подтвердить', 'Попробуйте включить позже ещё раз.');
  };

  const changeBiometrics = (on: boolean) => {
    const { decoyMode, setBiometricEnabled } = useAppLockStore.getState();
    // A fingerprint unlocks the real chats, so a user behind the decoy PIN has to enter the account password.
    if (decoyMode) setPendingChange(on ? 'enable-biometrics' : 'disable-biometrics');
    else if (on) void enableBiometrics();
    else setBiometricEnabled(false).catch(ignoreFailure);
  };

  const applyPendingChange = () => {
    setPendingChange(null);
    if (pendingChange === 'enable-pin') setChoosingPin(true);
    if (pendingChange === 'disable-pin') useAppLockStore.getState().disablePin().catch(ignoreFailure);
    if (pendingChange === 'enable-biometrics') void enableBiometrics();
    if (pendingChange === 'disable-biometrics')
      useAppLockStore.getState().setBiometricEnabled(false).catch(ignoreFailure);
  };

  return (
    <Card>
      <SettingsRow
        title="PIN-код"
        subtitle={pinEnabled ? 'Включён' : 'Запрашивать код при открытии'}
        right={
          <Toggle
            accessibilityLabel="PIN-код"
            value={pinEnabled}
            onValueChange={(on) => setPendingChange(on ? 'enable-pin' : 'disable-pin')}
          />
        }
      />
      {pinEnabled && biometricAvailable ? (
        <>
          <CardDivider />
          <SettingsRow
            title="Биометрия"
            subtitle={biometricEnabled ? 'Включена' : 'Разблокировать без PIN-кода'}
            right={
              isPrompting ? (
                <ActivityIndicator size="small" />
              ) : (
                <Toggle
                  accessibilityLabel="Биометрия"
                  value={biometricEnabled}
                  onValueChange={changeBiometrics}
                />
              )
            }
          />
        </>
      ) : null}
      <VerifyPasswordSheet
        visible={pendingChange !== null}
        title="Подтвердите пароль"
        onVerified={applyPendingChange}
        onCancel={() => setPendingChange(null)}
      />
      <PinSetupSheet
        visible={isChoosingPin}
        onDone={() => setChoosingPin(false)}
        onCancel={() => setChoosingPin(false)}
      />
    </Card>
  );
}
