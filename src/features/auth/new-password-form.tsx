import { useRouter } from 'expo-router';
import { useState } from 'react';
import { View } from 'react-native';
import { authService } from '@/session/auth-service';
import { getAuthErrorMessage } from './account-errors';
import { AuthPage } from './auth-page';
import { ConfirmedEmail } from './email-code-step';
import { AuthButton, AuthErrorBanner, AuthFieldCard, AuthScreenHeader, AuthTextField } from './form-pieces';

/** Saving a new password signs nobody in: the sign-in screen follows. */
export function NewPasswordForm({ email }: { email: string }) {
  const router = useRouter();
  const [password, setPassword] = useState('');
  const [repeated, setRepeated] = useState('');
  const [busy, setBusy] = useState(false);
  const [banner, setBanner] = useState<string | null>(null);
  const tooShort = password.length < 8;
  const different = repeated !== password;

  const save = async () => {
    setBusy(true);
    setBanner(null);
    try {
      await authService.resetPassword({ email, newPassword: password });
      router.replace('/login');
    } catch (error) {
      setBanner(getAuthErrorMessage(error, 'resetPassword'));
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
            onChangeText={setPassword}
            autoComplete="new-password"
            error={password && tooShort ? 'Минимум 8 символов' : null}
            secureToggle
            divider
          />
          <AuthTextField
            icon="lock"
            placeholder="Повторите пароль"
            value={repeated}
            onChangeText={setRepeated}
            autoComplete="new-password"
            error={repeated && different ? 'Пароли не совпадают' : null}
            secureToggle
          />
        </AuthFieldCard>
        <AuthButton label="Сохранить пароль" busy={busy} disabled={tooShort || different} onPress={save} />
      </View>
    </AuthPage>
  );
}
