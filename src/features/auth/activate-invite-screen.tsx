import { useState } from 'react';
import { Text } from 'react-native';
import { authService } from '@/api/auth-service';
import { CODE_LENGTH } from '@/model/account-rules';
import { makeStyles } from '@/ui/theme/make-styles';
import { AuthPage } from './auth-page';
import { EmailCodeStep } from './email-code-step';
import { AuthScreenHeader } from './form-controls';
import { RegistrationForm } from './registration-form';
import { useRegistrationProgress } from './registration-progress';

/** Registration: first the email address, then the profile. */
export function ActivateInviteScreen() {
  const styles = useStyles();
  const [progress, updateProgress] = useRegistrationProgress();
  const [expiredEmail, setExpiredEmail] = useState<{ email: string; text: string } | null>(null);
  if (progress.email) {
    return (
      <RegistrationForm
        progress={progress}
        email={progress.email}
        onChange={updateProgress}
        onEmailExpired={(text) => {
          setExpiredEmail({ email: progress.email ?? '', text });
          updateProgress({ email: null });
        }}
      />
    );
  }
  return (
    <AuthPage>
      <AuthScreenHeader
        title="Создать аккаунт"
        subtitle="Присоединяйтесь к своему пространству возможностей."
      />
      <EmailCodeStep
        expiredEmail={expiredEmail}
        requestCode={(address) => authService.requestEmailVerification({ email: address })}
        cooldownSeconds={60}
        purpose="registration-code"
        sentToast="Код отправлен на почту. Если письма нет во входящих — загляните в папку «Спам»."
        resendHint="Отправить код ещё раз можно кнопкой справа"
        spamHint="Если письма нет во входящих, проверьте папку «Спам» (или «Нежелательная почта») — оно могло попасть туда."
        intro={
          <Text style={styles.intro}>
            Укажите email — мы пришлём код из {CODE_LENGTH} цифр. Без подтверждения почты регистрация
            недоступна.
          </Text>
        }
        onConfirmed={(email) => updateProgress({ email })}
      />
    </AuthPage>
  );
}

const useStyles = makeStyles((colors) => ({
  intro: { color: colors.textSecondary, fontSize: 14, lineHeight: 20, textAlign: 'center' },
}));
