import { Image } from 'expo-image';
import { useEffect, useEffectEvent, useState } from 'react';
import { Text, View } from 'react-native';
import { SIGN_OUT_TEXTS, signOut } from '@/features/auth/confirm-sign-out';
import {
  BiometricKeySlot,
  LogoutKeySlot,
  NumericKeypad,
  PinDots,
  usePinLayout,
} from '@/features/privacy/pin-keypad';
import { getDisplayName } from '@/model/people';
import { clearDecoySelection } from '@/session/decoy-data';
import { PIN_LENGTH, useAppLockStore } from '@/store/app-lock-store';
import { useAuthStore } from '@/store/auth-store';
import { ModalWindow } from '@/ui/modal-window';
import { makeStyles } from '@/ui/theme/make-styles';
import { type ConfirmRequest, useConfirm } from '@/ui/use-confirm';
import { openDecoyChats, openRealChats, prepareDecoyChats } from './switch-decoy-mode';

const WRONG_PIN_DISPLAY_MS = 250;

/** A separate window, opened last, so that it covers every alert, sheet and viewer. */
export function AppLockScreen() {
  const styles = useStyles();
  const user = useAuthStore((state) => state.user);
  const confirm = useConfirm();
  const { isShortWindow, isTight } = usePinLayout();
  const [digits, setDigits] = useState('');
  const [isWrong, setWrong] = useState(false);
  const [isChecking, setChecking] = useState(false);
  const canUseBiometrics = useAppLockStore((state) => state.biometricEnabled && state.biometricAvailable);

  const unlockByBiometrics = async () => {
    if (await useAppLockStore.getState().authenticateWithBiometrics()) await openRealChats();
  };
  const tryBiometrics = useEffectEvent(() => {
    if (canUseBiometrics) void unlockByBiometrics();
  });
  useEffect(() => {
    tryBiometrics();
    prepareDecoyChats().catch(() => {}); // on failure they load after the decoy PIN
  }, []);

  const submitPin = async (pin: string) => {
    setChecking(true);
    const result = await useAppLockStore
      .getState()
      .checkPin(pin)
      .catch(() => 'invalid' as const);
    if (result === 'real') return openRealChats();
    if (result === 'decoy') return openDecoyChats();
    setWrong(true);
    setChecking(false);
    setTimeout(() => setDigits(''), WRONG_PIN_DISPLAY_MS);
  };

  const pressDigit = (digit: string) => {
    if (isChecking || digits.length >= PIN_LENGTH) return;
    setWrong(false);
    setDigits(digits + digit);
    if (digits.length + 1 === PIN_LENGTH) void submitPin(digits + digit);
  };

  return (
    <ModalWindow label="Введите код" opaque onRequestClose={() => {}}>
      <View style={[styles.screen, isShortWindow && styles.shortWindowScreen]}>
        <View style={styles.greetings}>
          {isTight ? null : <Image source={require('../../assets/logo.png')} style={styles.icon} />}
          <Text style={styles.greeting}>
            {user ? `Здравствуйте, ${getDisplayName(user)}!` : 'Введите код'}
          </Text>
          <PinDots length={PIN_LENGTH} filled={digits.length} shake={isWrong} />
          <Text style={styles.error} accessibilityLiveRegion="polite">
            {isWrong ? 'Неверный код' : ' '}
          </Text>
        </View>
        <NumericKeypad
          onPressDigit={pressDigit}
          disabled={isChecking}
          leftSlot={<LogoutKeySlot onPress={() => confirm.ask(SIGN_OUT_QUESTION)} />}
          rightSlot={canUseBiometrics ? <BiometricKeySlot onPress={unlockByBiometrics} /> : null}
        />
      </View>
      {confirm.element}
    </ModalWindow>
  );
}

/** Shown in the lock's own window, because the app's alerts are hidden behind it. */
const SIGN_OUT_QUESTION: ConfirmRequest = {
  ...SIGN_OUT_TEXTS,
  destructive: true,
  async onConfirm() {
    await clearDecoySelection();
    await signOut();
  },
};

const useStyles = makeStyles((colors) => ({
  screen: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    gap: 20,
    padding: 24,
    backgroundColor: colors.background,
  },
  shortWindowScreen: { flexDirection: 'row', gap: 48 },
  greetings: { alignItems: 'center', gap: 20, flexShrink: 1 },
  icon: { width: 72, height: 72, borderRadius: 18 },
  greeting: { color: colors.text, fontSize: 20, fontWeight: '600', textAlign: 'center' },
  error: { color: colors.danger, fontSize: 14 },
}));
