import { ActivityIndicator, Pressable, ScrollView, Text, View } from 'react-native';
import { openUrl } from '@/platform/links';
import { ErrorLine } from '@/ui/error-line';
import { hitArea } from '@/ui/hit-area';
import { ModalCard } from '@/ui/modal-card';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { formatWait } from './format-wait';
import { type PhoneCallOptions, usePhoneCall } from './use-phone-call';

interface PhoneCallVerificationProps extends PhoneCallOptions {
  /** The number belongs to the child's phone, not to this one. */
  isChild?: boolean;
}

/** Verifies a phone number: the user calls us from it. We reject the call, so it is free. */
export function PhoneCallVerification({ isChild = false, ...options }: PhoneCallVerificationProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const phoneCall = usePhoneCall(options);
  if (options.verified) return <Text style={styles.verified}>Номер подтверждён</Text>;

  const label = phoneCall.isBlocked
    ? 'Номер заблокирован'
    : phoneCall.secondsLeft > 0
      ? `Подтвердить через ${formatWait(phoneCall.secondsLeft)}`
      : 'Подтвердить';
  return (
    <View style={styles.control}>
      <ErrorLine text={phoneCall.error} style={styles.error} />
      <Pressable
        accessibilityRole="button"
        disabled={!phoneCall.canRequest}
        style={[styles.button, !phoneCall.canRequest && styles.dim]}
        onPress={phoneCall.request}
      >
        {phoneCall.isRequesting ? (
          <ActivityIndicator color={colors.onAccent} />
        ) : (
          <Text style={styles.buttonText}>{label}</Text>
        )}
      </Pressable>
      <Text style={styles.hint}>
        Нажмите «Подтвердить» — мы покажем номер, на который нужно позвонить{' '}
        {isChild ? 'с телефона ребёнка' : 'с этого телефона'}. Звонок бесплатный.
      </Text>
      {phoneCall.call ? (
        <CallDialog phone={options.phone.trim()} phoneCall={phoneCall} isChild={isChild} />
      ) : null}
    </View>
  );
}

interface CallDialogProps {
  phone: string;
  phoneCall: ReturnType<typeof usePhoneCall>;
  isChild: boolean;
}

function CallDialog({ phone, phoneCall, isChild }: CallDialogProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  // Breaks at spaces, not at hyphens. The number to call keeps plain hyphens, because it may be copied.
  const phoneWithoutBreaks = phone.replaceAll('-', '\u2011');
  const dial = () => openUrl(`tel:+${phoneCall.call?.callPhone}`).catch(() => {}); // no dialler on the device
  return (
    <ModalCard onRequestClose={phoneCall.cancel}>
      <ScrollView contentContainerStyle={styles.dialog}>
        <Text style={styles.title} accessibilityRole="header">
          Подтверждение номера
        </Text>
        <Text style={styles.text}>
          Позвоните {isChild ? 'с телефона ребёнка' : 'со своего номера'} {phoneWithoutBreaks} на номер ниже.
          Звонок бесплатный — он сбросится сам. После звонка вернитесь в приложение.
        </Text>
        <Text style={styles.number} selectable>
          {phoneCall.call?.callPhonePretty}
        </Text>
        <View style={styles.waiting}>
          <ActivityIndicator size="small" color={colors.accent} />
          <Text style={styles.text}>Ждём ваш звонок…</Text>
        </View>
        <Text style={styles.steps}>
          {`1. ${isChild ? 'Позвоните' : 'Нажмите «Позвонить»'} и дождитесь сброса.\n` +
            '2. Вернитесь в приложение — номер проверится автоматически.\n' +
            '3. Если ничего не произошло, нажмите «Я позвонил».'}
        </Text>
        {isChild ? null : (
          <Pressable accessibilityRole="button" style={styles.button} onPress={dial}>
            <Text style={styles.buttonText}>Позвонить</Text>
          </Pressable>
        )}
        <Pressable
          accessibilityRole="button"
          disabled={phoneCall.isCheckingNow}
          style={styles.secondaryButton}
          onPress={phoneCall.checkNow}
        >
          {phoneCall.isCheckingNow ? (
            <ActivityIndicator color={colors.accent} />
          ) : (
            <Text style={styles.secondaryButtonText}>Я позвонил — проверить</Text>
          )}
        </Pressable>
        {phoneCall.isCallMissing ? (
          <Text style={styles.hint}>
            Звонок пока не найден. Подождите несколько секунд после сброса и нажмите ещё раз.
          </Text>
        ) : null}
        <Pressable accessibilityRole="button" {...hitArea(8)} onPress={phoneCall.cancel}>
          <Text style={styles.cancel}>Отмена</Text>
        </Pressable>
      </ScrollView>
    </ModalCard>
  );
}

const useStyles = makeStyles((colors) => ({
  verified: { color: colors.online, fontSize: 14, fontWeight: '600', textAlign: 'center' },
  control: { gap: 8 },
  error: { fontSize: 13, lineHeight: 18, textAlign: 'center' },
  button: {
    alignItems: 'center',
    justifyContent: 'center',
    minHeight: 46,
    borderRadius: 12,
    backgroundColor: colors.accent,
  },
  dim: { opacity: 0.5 },
  buttonText: { color: colors.onAccent, fontSize: 15, fontWeight: '600' },
  hint: { color: colors.textSecondary, fontSize: 12, lineHeight: 17, textAlign: 'center' },
  dialog: { gap: 12 },
  title: { color: colors.text, fontSize: 18, fontWeight: '700', textAlign: 'center' },
  text: { color: colors.textSecondary, fontSize: 14, lineHeight: 20, textAlign: 'center' },
  number: { color: colors.text, fontSize: 26, fontWeight: '700', textAlign: 'center' },
  waiting: { flexDirection: 'row', alignItems: 'center', justifyContent: 'center', gap: 10 },
  steps: { color: colors.textSecondary, fontSize: 13, lineHeight: 20 },
  secondaryButton: {
    alignItems: 'center',
    justifyContent: 'center',
    minHeight: 46,
    borderRadius: 12,
    borderWidth: 1,
    borderColor: colors.accent,
  },
  secondaryButtonText: { color: colors.accent, fontSize: 15, fontWeight: '600' },
  cancel: { color: colors.textSecondary, fontSize: 15, textAlign: 'center' },
}));
