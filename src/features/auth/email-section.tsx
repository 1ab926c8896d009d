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
import { AccountSection, FieldHint } from './account-field';
import { useCountdown } from './use-countdown';
import { readPersistedState, useCodeAddress, writePersistedState } from './use-persisted-state';

const COOLDOWN_S = 60;
/** Remembers the address of the last code after the page has closed. */
const LAST_MAIL = 'email-change-mail';

/** Changes the account's e-mail address with a code sent to the new one. */
export function EmailSection({ email }: { email: string }) {
  const styles = useStyles();
  const change = useEmailChange(email);
  return (
    <AccountSection label="Email">
      <Card confirmed={!change.isChanged && email !== ''}>
        <CardTextInput
          placeholder="Email"
          keyboardType="email-address"
          autoCapitalize="none"
          autoCorrect={false}
          value={change.address}
          onChangeText={change.editAddress}
        />
      </Card>
      {change.isChanged ? (
        <View style={styles.steps}>
          {change.asked ? (
            <Card>
              <CardTextInput
                placeholder="Код из письма"
                keyboardType="number-pad"
                value={change.code}
                onChangeText={change.editCode}
              />
            </Card>
          ) : null}
          <ErrorLine ofField text={change.error} />
          <ChangeActions change={change} />
          <FieldHint>
            Код придёт на новый адрес. На текущий мы отправим уведомление о смене почты. Если письма нет во
            входящих, проверьте папку «Спам» (или «Нежелательная почта») — оно могло попасть туда.
          </FieldHint>
        </View>
      ) : null}
    </AccountSection>
  );
}

type EmailChange = ReturnType<typeof useEmailChange>;

function ChangeActions({ change }: { change: EmailChange }) {
  const styles = useStyles();
  const { colors } = useTheme();
  const busy = change.confirming || (change.requesting && !change.asked);
  return (
    <>
      <View style={styles.actions}>
        <Pressable accessibilityRole="button" {...hitArea(8)} onPress={change.reset}>
          <Text style={styles.cancel}>Отмена</Text>
        </Pressable>
        {busy ? <ActivityIndicator size="small" color={colors.accent} /> : null}
        {change.asked || busy || !isEmailAddress(change.address.trim()) ? null : (
          <RequestLink change={change} label="Изменить" wait="Изменить (%s с)" />
        )}
      </View>
      {change.asked ? (
        <RequestLink
          change={change}
          label="Отправить код повторно"
          wait="Отправить код повторно через %s с"
        />
      ) : null}
    </>
  );
}

/** `wait` is the label during the cooldown, with "%s" for the seconds. */
function RequestLink({ change, label, wait }: { change: EmailChange; label: string; wait: string }) {
  const styles = useStyles();
  const waits = change.secondsLeft > 0;
  return (
    <Pressable
      accessibilityRole="button"
      {...hitArea(8)}
      disabled={waits || change.requesting}
      onPress={change.request}
    >
      <Text style={[styles.request, waits && styles.dim]}>
        {waits ? wait.replace('%s', String(change.secondsLeft)) : label}
      </Text>
    </Pressable>
  );
}

function useEmailChange(email: string) {
  const [noted, note] = useCodeAddress('email-change-code');
  // Cancelling clears the saved address, so it is not restored when the page is reopened. Until the page
  // closes, the code stays valid if the same address is typed again.
  const [askedFor, setAskedFor] = useState(noted);
  const [address, setAddress] = useState(askedFor ?? email);
  const [code, setCode] = useState('');
  const [error, setError] = useState<string | null>(null);
  const [requesting, setRequesting] = useState(false);
  const [confirming, setConfirming] = useState(false);
  const [secondsLeft, startCountdown] = useCountdown();

  const show = (text: string) => {
    setAddress(text);
    setCode('');
    setError(null);
  };
  // Follows the account's address, also when it changes on another device.
  const [shownFor, setShownFor] = useState(email);
  if (shownFor !== email) {
    setShownFor(email);
    show(email);
  }

  const typed = address.trim();
  const isChanged = typed !== '' && typed.toLowerCase() !== email.toLowerCase();
  useFreezeLayout(isChanged);
  // Only for the typed address: a code sent to another one would set that one instead.
  const asked = askedFor === typed;
  const latestTyped = useRef(typed);
  latestTyped.current = typed;
  const request = async () => {
    if (!isEmailAddress(typed) || requesting || secondsLeft > 0) return;
    setRequesting(true);
    setError(null);
    try {
      await authService.requestEmailChange(typed);
      startCountdown(COOLDOWN_S);
      setAskedFor(typed);
      note(typed);
      writePersistedState(LAST_MAIL, typed);
      if (latestTyped.current !== typed) return; // the code went to an address that is no longer shown
      toast('Код отправлен на новый email. Если письма нет во входящих — загляните в «Спам».');
    } catch (failure) {
      const wait = getEmailCooldownSeconds(failure);
      if (wait) startCountdown(wait);
      if (wait && readPersistedState(LAST_MAIL) === typed) setAskedFor(typed); // the code sent earlier is still valid
      setError(
        wait === null
          ? getAuthErrorMessage(failure, 'emailChange')
          : `Письмо уже отправлено — повторно можно через ${wait} с`,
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
      setAskedFor(null);
      note(null);
      show(useAuthStore.getState().user?.email ?? email);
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
    asked,
    code,
    error,
    requesting,
    confirming,
    secondsLeft,
    editAddress: show,
    editCode,
    request,
    reset: () => {
      note(null);
      show(email);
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
