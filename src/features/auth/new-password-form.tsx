import { useState } from 'react';
import { View } from 'react-native';
import { authService } from '@/api/auth-service';
import { checkPassword, checkRepeatedPassword } from '@/model/account-rules';
import { ApiError } from '@/session/api-client';
import { getAuthErrorMessage } from './account-errors';
import { AuthPage } from './auth-page';
import { ConfirmedEmail } from './email-code-step';
import { AuthButton, AuthErrorBanner, AuthFieldCard, AuthScreenHeader, AuthTextField } from './form-controls';
import { resetNavigation } from './reset-navigation';

interface PasswordForm {
  password: string;
  repeated: string;
  errors: { password?: string | null; repeated?: string | null };
}

const EMPTY: PasswordForm = { password: '', repeated: '', errors: {} };

interface NewPasswordFormProps {
  email: string;
  /** Called when the email address has to be confirmed again; `text` says why. */
  onEmailExpired(text: string): void;
}

/** Saves a new password. This does not sign the user in: the sign-in screen follows. */
export function NewPasswordForm({ email, onEmailExpired }: NewPasswordFormProps) {
  const [{ password, repeated, errors }, setForm] = useState(EMPTY);
  const [busy, setBusy] = useState(false);
  const [banner, setBanner] = useState<string | null>(null);
  const isValid = !checkPassword(password) && !checkRepeatedPassword(repeated, password);

  // A password manager fills in both fields before the next render.
  const changePassword = (text: string) =>
    setForm((previous) => ({
      ...previous,
      password: text,
      errors: { ...previous.errors, password: checkPassword(text) },
    }));
  const changeRepeated = (text: string) =>
    setForm((previous) => ({
      ...previous,
      repeated: text,
      errors: { ...previous.errors, repeated: checkRepeatedPassword(text, previous.password) },
    }));

  const save = async () => {
    if (!isValid || busy) return;
    setBusy(true);
    setBanner(null);
    try {
      await authService.resetPassword({ email, newPassword: password });
      resetNavigation('/login');
    } catch (error) {
      const text = getAuthErrorMessage(error, 'resetPassword');
      if (error instanceof ApiError && error.status === 400) return onEmailExpired(text);
      setBanner(text);
      setBusy(false);
    }
  };

  return (
    <AuthPage>
      <AuthScreenHeader title="Новый пароль" subtitle="Email подтверждён. Задайте новый пароль." />
      <View style={{ gap: 16 }}>
        <AuthErrorBanner message={banner} />
        <ConfirmedEmail email={email} />
        <AuthFieldCard>
          <AuthTextField
            icon="lock"
            placeholder="Новый пароль"
            value={password}
            onChangeText={changePassword}
            autoCapitalize="none"
            autoComplete="new-password"
            error={errors.password}
            secureToggle
            divider
          />
          <AuthTextField
            icon="lock"
            placeholder="Повторите пароль"
            value={repeated}
            onChangeText={changeRepeated}
            onSubmitEditing={save}
            autoCapitalize="none"
            autoComplete="new-password"
            error={errors.repeated}
            secureToggle
          />
        </AuthFieldCard>
        <AuthButton label="Сохранить пароль" busy={busy} disabled={!isValid} onPress={save} />
      </View>
    </AuthPage>
  );
}
