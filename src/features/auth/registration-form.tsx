import { useCanGoBack, useRouter } from 'expo-router';
import { type ComponentRef, useRef, useState } from 'react';
import { type ScrollView, Text, type TextInput, View } from 'react-native';
import { phoneDigits } from '@/model/phone';
import { ruDateToIso } from '@/model/profile-rules';
import { isTransientNetworkError } from '@/session/api-client';
import { useAuthStore } from '@/store/auth-store';
import { makeStyles } from '@/ui/theme/make-styles';
import { useRequest } from '@/ui/use-request';
import { getAuthErrorMessage, getExpiredVerifications } from './account-errors';
import { AuthPage } from './auth-page';
import { ConfirmedEmail } from './email-code-step';
import {
  AuthButton,
  AuthErrorBanner,
  AuthFieldCard,
  AuthLink,
  AuthScreenHeader,
  AuthTextField,
} from './form-controls';
import { openInfoPage } from './info-pages';
import { PhoneCallVerification } from './phone-call-verification';
import { REGISTRATION_FIELDS } from './registration-fields';
import type { RegistrationProgress } from './registration-progress';
import { checkRegistration, type RegistrationErrors, type RegistrationValues } from './registration-rules';
import { resetNavigation } from './reset-navigation';

interface RegistrationFormProps {
  progress: RegistrationProgress;
  email: string;
  onChange(part: Partial<RegistrationProgress>): void;
  /** Called when the email address has to be confirmed again; `text` says why. */
  onEmailExpired(text: string): void;
}

export function RegistrationForm({ progress, email, onChange, onEmailExpired }: RegistrationFormProps) {
  const styles = useStyles();
  const router = useRouter();
  const canGoBack = useCanGoBack();
  const { values } = progress;
  const [errors, setErrors] = useState<RegistrationErrors>({});
  const { isBusy, error: banner, setError: setBanner, run } = useRequest();
  const page = useRef<ComponentRef<typeof ScrollView>>(null);
  const inputs = useRef<Partial<Record<keyof RegistrationValues, ComponentRef<typeof TextInput> | null>>>({});
  const isPhoneConfirmed =
    progress.phoneDigits !== null && progress.phoneDigits === phoneDigits(values.phone);

  /** Latest values: a password manager fills in several fields before the next render. */
  const latestValues = useRef(values);
  const change = (name: keyof RegistrationValues, text: string) => {
    const previousValues = latestValues.current;
    const newValues = {
      ...previousValues,
      [name]: REGISTRATION_FIELDS[name].format?.(text, previousValues[name]) ?? text,
    };
    latestValues.current = newValues;
    onChange({ values: newValues });
    setErrors((previous) => ({ ...previous, [name]: checkRegistration(newValues)[name] }));
  };

  /** Scrolls up to the banner: the submit button is at the end of a long page. */
  const scrollToBanner = () => page.current?.scrollTo({ y: 0 });

  const submit = async () => {
    const newErrors = checkRegistration(values);
    const [firstInvalid] = Object.keys(newErrors) as (keyof RegistrationValues)[];
    setErrors(newErrors);
    if (firstInvalid) inputs.current[firstInvalid]?.focus();
    if (isBusy || firstInvalid) return;
    if (!isPhoneConfirmed) {
      setBanner('Подтвердите номер телефона');
      return scrollToBanner();
    }
    const isDone = await run(
      async () => {
        const { activateInvite, login } = useAuthStore.getState();
        const registration = activateInvite({
          email,
          username: values.username.trim(),
          displayName: [values.firstName.trim(), values.lastName.trim()].filter(Boolean).join(' '),
          phone: values.phone.trim(),
          birthday: ruDateToIso(values.birthday) ?? '',
          bio: values.bio.trim() || undefined,
          password: values.password,
          passwordConfirmation: values.passwordConfirmation,
        });
        await registration.catch(async (error) => {
          if (getExpiredVerifications(error).length === 0) throw error;
          // If an earlier attempt succeeded and only its response was lost, the account exists and the
          // confirmations are used up.
          await login(email, values.password).catch((loginError) =>
            Promise.reject(isTransientNetworkError(loginError) ? loginError : error),
          );
        });
        resetNavigation('/chats');
      },
      (reason) => {
        const text = getAuthErrorMessage(reason, 'activateInvite');
        const expired = getExpiredVerifications(reason);
        if (expired.includes('phone')) onChange({ phoneDigits: null });
        if (expired.includes('email')) onEmailExpired(text);
        return text;
      },
    );
    if (!isDone) scrollToBanner();
  };

  const renderFields = (...names: (keyof RegistrationValues)[]) => (
    <AuthFieldCard>
      {names.map((name, index) => {
        const { format: _format, ...settings } = REGISTRATION_FIELDS[name];
        return (
          <AuthTextField
            key={name}
            ref={(input) => {
              inputs.current[name] = input;
            }}
            {...settings}
            value={values[name]}
            onChangeText={(text) => change(name, text)}
            error={errors[name]}
            onSubmitEditing={name === 'passwordConfirmation' ? submit : undefined}
            divider={index < names.length - 1}
          />
        );
      })}
    </AuthFieldCard>
  );

  return (
    <AuthPage ref={page}>
      <AuthScreenHeader
        title="Завершение регистрации"
        subtitle="Email подтверждён. Осталось заполнить профиль."
      />
      <View style={styles.form}>
        <AuthErrorBanner message={banner} />
        <ConfirmedEmail email={email} />
        {renderFields('phone', 'username', 'firstName', 'lastName')}
        <PhoneCallVerification
          phone={values.phone}
          mode="registration"
          verified={isPhoneConfirmed}
          initialCall={progress.call}
          onCall={(call) => onChange({ call })}
          onVerified={() => {
            onChange({ phoneDigits: phoneDigits(values.phone) });
            setBanner(null);
          }}
        />
        {renderFields('birthday', 'bio')}
        {renderFields('password', 'passwordConfirmation')}
        <Text style={styles.consent}>
          Продолжая регистрацию, вы принимаете{' '}
          <Text style={styles.link} accessibilityRole="link" onPress={() => openInfoPage('terms.html')}>
            Пользовательское соглашение
          </Text>{' '}
          и подтверждаете, что ознакомились с{' '}
          <Text style={styles.link} accessibilityRole="link" onPress={() => openInfoPage('privacy.html')}>
            Политикой обработки персональных данных
          </Text>
        </Text>
        <AuthButton label="Зарегистрироваться" busy={isBusy} onPress={submit} />
        {canGoBack ? null : <AuthLink label="Назад ко входу" onPress={() => router.replace('/login')} />}
      </View>
    </AuthPage>
  );
}

const useStyles = makeStyles((colors) => ({
  form: { gap: 16 },
  consent: { color: colors.textSecondary, fontSize: 12, lineHeight: 18, textAlign: 'center' },
  link: { color: colors.accent },
}));
