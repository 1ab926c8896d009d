import Feather from '@expo/vector-icons/Feather';
import { useCanGoBack, useRouter } from 'expo-router';
import { type ComponentRef, type ReactNode, useRef, useState } from 'react';
import { ActivityIndicator, Keyboard, Pressable, Text, View } from 'react-native';
import { authService } from '@/api/auth-service';
import { CODE_LENGTH } from '@/model/account-rules';
import { isEmailAddress } from '@/model/profile-rules';
import { toast } from '@/store/toast';
import { CodeField } from '@/ui/code-field';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { getAuthErrorMessage, getEmailCooldownSeconds } from './account-errors';
import { AuthButton, AuthErrorBanner, AuthFieldCard, AuthLink, AuthTextField } from './form-controls';
import { useCountdown } from './use-countdown';
import { useCodeAddress } from './use-persisted-state';

interface EmailCodeStepProps {
  /** An address whose confirmation has expired, and the message to show. */
  expiredEmail?: { email: string; text: string } | null;
  requestCode(email: string): Promise<unknown>;
  cooldownSeconds: number;
  purpose: 'registration-code' | 'reset-code';
  sentToast: string;
  /** Shown below the code field when no cooldown is running. */
  resendHint: string;
  /** Always shown below the code field. */
  spamHint?: string;
  /** Shown above the email field. */
  intro?: ReactNode;
  /** Submits the code after its last digit; there is no button. */
  submitsAutomatically?: boolean;
  onConfirmed(email: string): void;
}

/** Verifies an email address with a code sent to it. */
export function EmailCodeStep(props: EmailCodeStepProps) {
  const styles = useStyles();
  const router = useRouter();
  const canGoBack = useCanGoBack();
  const [codeAddress, setCodeAddress] = useCodeAddress(props.purpose);
  const [email, setEmail] = useState(props.expiredEmail?.email ?? codeAddress ?? '');
  const [code, setCode] = useState('');
  const [sending, setSending] = useState(false);
  const [verifying, setVerifying] = useState(false);
  const [banner, setBanner] = useState(props.expiredEmail?.text ?? null);
  const [secondsLeft, startCountdown] = useCountdown();
  const isValid = isEmailAddress(email.trim());
  const isCodeSent = codeAddress === email.trim();
  const latestEmail = useRef(email);
  const codeField = useRef<ComponentRef<typeof CodeField>>(null);

  const changeEmail = (text: string) => {
    latestEmail.current = text;
    setEmail(text);
    setCode('');
    setBanner(null);
    startCountdown(0);
  };

  const send = async () => {
    if (!isValid || sending || secondsLeft > 0) return;
    setSending(true);
    setBanner(null);
    try {
      await props.requestCode(email.trim());
      if (latestEmail.current !== email) return; // the code went to an address that is no longer shown
      setCodeAddress(email.trim());
      codeField.current?.focus(); // a newly mounted field focuses itself
      startCountdown(props.cooldownSeconds);
      toast(props.sentToast);
    } catch (error) {
      if (latestEmail.current !== email) return;
      const waitSeconds = getEmailCooldownSeconds(error);
      if (waitSeconds) {
        startCountdown(waitSeconds);
        setCodeAddress(email.trim()); // the code sent earlier is still valid
      }
      setBanner(
        waitSeconds === null
          ? 'Не удалось отправить код — проверьте соединение и попробуйте снова'
          : `Письмо уже отправлено — повторно можно через ${waitSeconds} с`,
      );
    } finally {
      setSending(false);
    }
  };

  const verify = async (digits: string) => {
    if (verifying || digits.length !== CODE_LENGTH) return;
    setVerifying(true);
    setBanner(null);
    try {
      const confirmed = await authService.verifyEmail({ email: email.trim(), code: digits });
      if (latestEmail.current !== email) return; // the address was edited in the meantime
      Keyboard.dismiss();
      props.onConfirmed(confirmed.email);
    } catch (error) {
      if (latestEmail.current !== email) return;
      setCode('');
      setBanner(getAuthErrorMessage(error, 'verifyEmail'));
      codeField.current?.focus();
    } finally {
      setVerifying(false);
    }
  };

  const changeCode = (digits: string) => {
    setCode(digits);
    if (props.submitsAutomatically) void verify(digits);
  };

  const resendText =
    secondsLeft > 0 ? `Отправить код повторно можно через ${secondsLeft} с` : props.resendHint;
  return (
    <View style={styles.step}>
      <AuthErrorBanner message={banner} />
      {props.intro}
      <View style={styles.emailRow}>
        <View style={styles.emailField}>
          <AuthFieldCard>
            <AuthTextField
              icon="mail"
              placeholder="Ваш email"
              value={email}
              onChangeText={changeEmail}
              onSubmitEditing={send}
              keyboardType="email-address"
              autoComplete="email"
              autoCapitalize="none"
              autoCorrect={false}
            />
          </AuthFieldCard>
        </View>
        <SendButton disabled={!isValid} sending={sending} secondsLeft={secondsLeft} onPress={send} />
      </View>
      {isCodeSent ? (
        <View style={styles.codeBlock}>
          <Text style={styles.label}>Код из письма</Text>
          <CodeField ref={codeField} code={code} onChange={changeCode} onSubmit={() => void verify(code)} />
          {props.submitsAutomatically ? null : (
            <AuthButton
              label="Подтвердить"
              busy={verifying}
              disabled={code.length !== CODE_LENGTH}
              onPress={() => void verify(code)}
            />
          )}
          {props.submitsAutomatically && verifying ? (
            <CheckingIndicator />
          ) : (
            <Text style={styles.hint}>{[resendText, props.spamHint].filter(Boolean).join('. ')}</Text>
          )}
        </View>
      ) : null}
      {canGoBack ? null : <AuthLink label="Назад ко входу" onPress={() => router.replace('/login')} />}
    </View>
  );
}

interface SendButtonProps {
  disabled: boolean;
  sending: boolean;
  secondsLeft: number;
  onPress(): void;
}

function SendButton({ disabled, sending, secondsLeft, onPress }: SendButtonProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const isDisabled = disabled || sending || secondsLeft > 0;
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel="Отправить код"
      disabled={isDisabled}
      style={[styles.send, isDisabled && styles.dim]}
      onPress={onPress}
    >
      {sending ? (
        <ActivityIndicator color={colors.onAccent} />
      ) : secondsLeft > 0 ? (
        <Text style={styles.sendText}>{secondsLeft}</Text>
      ) : (
        <Feather name="send" size={20} color={colors.onAccent} />
      )}
    </Pressable>
  );
}

function CheckingIndicator() {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <View style={styles.checking}>
      <ActivityIndicator size="small" color={colors.accent} />
      <Text style={styles.hint}>Проверяем код…</Text>
    </View>
  );
}

/** Displays the confirmed address, read-only. */
export function ConfirmedEmail({ email }: { email: string }) {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <AuthFieldCard>
      <View style={styles.confirmed}>
        <Feather name="lock" size={18} color={colors.textSecondary} />
        <Text style={styles.confirmedEmail} numberOfLines={1}>
          {email}
        </Text>
        <Text style={styles.confirmedBadge}>подтверждён</Text>
      </View>
    </AuthFieldCard>
  );
}

const useStyles = makeStyles((colors) => ({
  step: { gap: 16 },
  emailRow: { flexDirection: 'row', gap: 10 },
  emailField: { flex: 1 },
  send: {
    width: 52,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 14,
    backgroundColor: colors.accent,
  },
  dim: { opacity: 0.5 },
  sendText: { color: colors.onAccent, fontSize: 16, fontWeight: '600' },
  codeBlock: { gap: 12 },
  label: { color: colors.textSecondary, fontSize: 13 },
  hint: { color: colors.textSecondary, fontSize: 13, lineHeight: 18, textAlign: 'center' },
  checking: { flexDirection: 'row', alignItems: 'center', justifyContent: 'center', gap: 8 },
  confirmed: { flexDirection: 'row', alignItems: 'center', gap: 12, padding: 16 },
  confirmedEmail: { flex: 1, color: colors.text, fontSize: 16 },
  confirmedBadge: { color: colors.online, fontSize: 13, fontWeight: '600' },
}));
