import { useRef, useState } from 'react';
import { ActivityIndicator, Pressable, Text, View } from 'react-native';
import { authService } from '@/api/auth-service';
import { CODE_LENGTH, extractCode } from '@/model/account-rules';
import { isEmailAddress } from '@/model/profile-rules';
import { useAuthStore } from '@/store/auth-store';
import { toast } from '@/store/toast';
import { Card, CardTextInput } from '@/ui/cards';
import { ErrorLine } from '@/ui/error-line';
import { useFreezeLayout } from '@/ui/freeze-layout';
import { hitArea } from '@/ui/hit-area';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { getAuthErrorMessage, getEmailCooldownSeconds } from './account-errors';
import { FieldHint, FieldSection } from './field-section';
import { useCountdown } from './use-countdown';
import { readPersistedState, useCodeAddress, writePersistedState } from './use-persisted-state';

const COOLDOWN_SECONDS = 60;
/**
 * Address of the last code. Unlike that of `useCodeAddress`, it survives closing the page: the server may
 * refuse to send another code while the last one is still valid.
 */
const LAST_ADDRESS_KEY = 'email-change-mail';

/** Changes the account's email address with a code sent to the new one. */
export function EmailSection({ email }: { email: string }) {
  const styles = useStyles();
  const emailChange = useEmailChange(email);
  return (
    <FieldSection label="Email">
      <Card confirmed={!emailChange.isChanged && email !== ''}>
        <CardTextInput
          placeholder="Email"
          keyboardType="email-address"
          autoCapitalize="none"
          autoCorrect={false}
          value={emailChange.address}
          onChangeText={emailChange.editAddress}
        />
      </Card>
      {emailChange.isChanged ? (
        <View style={styles.steps}>
          {emailChange.isCodeSent ? (
            <Card>
              <CardTextInput
                placeholder="Код из письма"
                keyboardType="number-pad"
                value={emailChange.code}
                onChangeText={emailChange.editCode}
              />
            </Card>
          ) : null}
          <ErrorLine isBelowField text={emailChange.error} />
          <ChangeActions emailChange={emailChange} />
          <FieldHint>
            Код придёт на новый адрес. На текущий мы отправим уведомление о смене почты. Если письма нет во
            входящих, проверьте папку «Спам» (или «Нежелательная почта») — оно могло попасть туда.
          </FieldHint>
        </View>
      ) : null}
    </FieldSection>
  );
}

type EmailChange = ReturnType<typeof useEmailChange>;

function ChangeActions({ emailChange }: { emailChange: EmailChange }) {
  const styles = useStyles();
  const { colors } = useTheme();
  const isBusy = emailChange.confirming || (emailChange.requesting && !emailChange.isCodeSent);
  const canRequestFirstCode =
    !emailChange.isCodeSent && !isBusy && isEmailAddress(emailChange.address.trim());
  return (
    <>
      <View style={styles.actions}>
        <Pressable accessibilityRole="button" {...hitArea(8)} onPress={emailChange.reset}>
          <Text style={styles.cancel}>Отмена</Text>
        </Pressable>
        {isBusy ? <ActivityIndicator size="small" color={colors.accent} /> : null}
        {canRequestFirstCode ? (
          <RequestLink emailChange={emailChange} label="Изменить" cooldownLabel="Изменить (%s с)" />
        ) : null}
      </View>
      {emailChange.isCodeSent ? (
        <RequestLink
          emailChange={emailChange}
          label="Отправить код повторно"
          cooldownLabel="Отправить код повторно через %s с"
        />
      ) : null}
    </>
  );
}

interface RequestLinkProps {
  emailChange: EmailChange;
  label: string;
  /** Label during the cooldown, with "%s" for the seconds left. */
  cooldownLabel: string;
}

function RequestLink({ emailChange, label, cooldownLabel }: RequestLinkProps) {
  const styles = useStyles();
  const isWaiting = emailChange.secondsLeft > 0;
  return (
    <Pressable
      accessibilityRole="button"
      {...hitArea(8)}
      disabled={isWaiting || emailChange.requesting}
      onPress={emailChange.request}
    >
      <Text style={[styles.request, isWaiting && styles.dim]}>
        {isWaiting ? cooldownLabel.replace('%s', String(emailChange.secondsLeft)) : label}
      </Text>
    </Pressable>
  );
}

function useEmailChange(email: string) {
  const [savedAddress, saveAddress] = useCodeAddress('email-change-code');
  // Cancelling clears the saved address, so it is not restored when the page is reopened. Until the page
  // closes, the code stays valid if the same address is typed again.
  const [codeAddress, setCodeAddress] = useState(savedAddress);
  const [address, setAddress] = useState(codeAddress ?? email);
  const [code, setCode] = useState('');
  const [error, setError] = useState<string | null>(null);
  const [requesting, setRequesting] = useState(false);
  const [confirming, setConfirming] = useState(false);
  const [secondsLeft, startCountdown] = useCountdown();

  const editAddress = (text: string) => {
    setAddress(text);
    setCode('');
    setError(null);
  };
  // Follows the account's address, also when it changes on another device.
  const [previousEmail, setPreviousEmail] = useState(email);
  if (previousEmail !== email) {
    setPreviousEmail(email);
    editAddress(email);
  }

  const trimmedAddress = address.trim();
  const isChanged = trimmedAddress !== '' && trimmedAddress.toLowerCase() !== email.toLowerCase();
  useFreezeLayout(isChanged);
  // Confirming a code sets the address it was sent to, so the code field is only shown for that address.
  const isCodeSent = codeAddress === trimmedAddress;
  const latestAddress = useRef(trimmedAddress);
  latestAddress.current = trimmedAddress;
  const request = async () => {
    if (!isEmailAddress(trimmedAddress) || requesting || secondsLeft > 0) return;
    setRequesting(true);
    setError(null);
    try {
      await authService.requestEmailChange(trimmedAddress);
      startCountdown(COOLDOWN_SECONDS);
      setCodeAddress(trimmedAddress);
      saveAddress(trimmedAddress);
      writePersistedState(LAST_ADDRESS_KEY, trimmedAddress);
      // The code went to an address that is no longer shown.
      if (latestAddress.current !== trimmedAddress) return;
      toast('Код отправлен на новый email. Если письма нет во входящих — загляните в «Спам».');
    } catch (failure) {
      const waitSeconds = getEmailCooldownSeconds(failure);
      if (waitSeconds) startCountdown(waitSeconds);
      if (waitSeconds && readPersistedState(LAST_ADDRESS_KEY) === trimmedAddress)
        setCodeAddress(trimmedAddress); // the code sent earlier is still valid
      setError(
        waitSeconds === null
          ? getAuthErrorMessage(failure, 'emailChange')
          : `Письмо уже отправлено — повторно можно через ${waitSeconds} с`,
      );
    } finally {
      setRequesting(false);
    }
  };

  const confirm = async (digits: string) => {
    if (confirming) return;
    setConfirming(true);
    setError(null);
    try {
      await useAuthStore.getState().confirmEmailChange(digits);
      toast('Email изменён');
      setCodeAddress(null);
      saveAddress(null);
      editAddress(useAuthStore.getState().user?.email ?? email);
    } catch (failure) {
      setError(getAuthErrorMessage(failure, 'emailChange'));
    } finally {
      setConfirming(false);
    }
  };

  const editCode = (text: string) => {
    const digits = extractCode(text);
    setCode(digits);
    if (digits.length === CODE_LENGTH) void confirm(digits);
  };

  return {
    address,
    isChanged,
    isCodeSent,
    code,
    error,
    requesting,
    confirming,
    secondsLeft,
    editAddress,
    editCode,
    request,
    reset: () => {
      saveAddress(null);
      editAddress(email);
    },
  };
}

const useStyles = makeStyles((colors) => ({
  steps: { gap: 8, marginTop: 10 },
  actions: {
    flexDirection: 'row',
    justifyContent: 'space-between',
    gap: 16,
    paddingHorizontal: 4,
    paddingVertical: 4,
  },
  cancel: { color: colors.textSecondary, fontSize: 15 },
  request: { marginHorizontal: 4, color: colors.accent, fontSize: 15, fontWeight: '600' },
  dim: { opacity: 0.5 },
}));
