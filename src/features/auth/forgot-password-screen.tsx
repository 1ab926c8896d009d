import { useState } from 'react';
import { authService } from '@/api/auth-service';
import { AuthPage } from './auth-page';
import { EmailCodeStep } from './email-code-step';
import { AuthScreenHeader } from './form-controls';
import { NewPasswordForm } from './new-password-form';
import { usePersistedState } from './use-persisted-state';

export function ForgotPasswordScreen() {
  const [email, setEmail] = usePersistedState<string | null>('reset-email', null);
  const [expiredEmail, setExpiredEmail] = useState<{ email: string; text: string } | null>(null);
  if (email) {
    return (
      <NewPasswordForm
        email={email}
        onEmailExpired={(text) => {
          setExpiredEmail({ email, text });
          setEmail(null);
        }}
      />
    );
  }
  return (
    <AuthPage>
      <AuthScreenHeader
        title="Восстановление пароля"
        subtitle="Укажите email аккаунта — мы пришлём код подтверждения."
      />
      <EmailCodeStep
        expiredEmail={expiredEmail}
        requestCode={(address) => authService.requestPasswordReset({ email: address })}
        cooldownSeconds={30}
        purpose="reset-code"
        sentToast="Код отправлен. Если письма нет — проверьте папку «Спам»."
        resendHint="Код не пришёл? Проверьте «Спам» или отправьте ещё раз кнопкой справа."
        submitsAutomatically
        onConfirmed={setEmail}
      />
    </AuthPage>
  );
}
