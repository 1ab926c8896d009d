import { useState } from 'react';
import { ActivityIndicator, Pressable, Text, View } from 'react-native';
import { getAuthErrorMessage } from '@/features/auth/account-errors';
import { useAuthStore } from '@/store/auth-store';
import { Card, CardTextInput } from '@/ui/cards';
import { ErrorLine } from '@/ui/error-line';
import { useFreezeLayout } from '@/ui/freeze-layout';
import { SectionLabel } from '@/ui/section-label';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { useRequest } from '@/ui/use-request';
import { checkPasswordForm, type PasswordForm } from './password-rules';

const EMPTY_FORM: PasswordForm = { currentPassword: '', newPassword: '', confirmNewPassword: '' };

const FIELDS: [keyof PasswordForm, string][] = [
  ['currentPassword', 'Текущий пароль'],
  ['newPassword', 'Новый пароль'],
  ['confirmNewPassword', 'Повторите новый пароль'],
];

export function PasswordSection() {
  const styles = useStyles();
  const { colors } = useTheme();
  const [form, setForm] = useState(EMPTY_FORM);
  const [hasSubmitted, setHasSubmitted] = useState(false);
  const { isBusy, error: serverError, run } = useRequest();
  const [isPasswordChanged, setIsPasswordChanged] = useState(false);
  useFreezeLayout(FIELDS.some(([name]) => form[name] !== ''));
  const errors = hasSubmitted ? checkPasswordForm(form) : {};

  const submit = async () => {
    setHasSubmitted(true);
    if (isBusy || Object.keys(checkPasswordForm(form)).length > 0) return;
    setIsPasswordChanged(false);
    await run(
      async () => {
        await useAuthStore.getState().changePassword(form.currentPassword, form.newPassword);
        setIsPasswordChanged(true);
        setForm(EMPTY_FORM);
        setHasSubmitted(false);
      },
      (reason) => getAuthErrorMessage(reason, 'changePassword'),
    );
  };

  return (
    <View>
      <SectionLabel>Смена пароля</SectionLabel>
      <Card divided invalid={Object.keys(errors).length > 0}>
        {FIELDS.map(([name, placeholder]) => (
          <CardTextInput
            key={name}
            value={form[name]}
            onChangeText={(text) => setForm((previous) => ({ ...previous, [name]: text }))}
            onSubmitEditing={name === 'confirmNewPassword' ? submit : undefined}
            placeholder={placeholder}
            autoCapitalize="none"
            autoCorrect={false}
            secureTextEntry
          />
        ))}
      </Card>
      {FIELDS.map(([name]) => (
        <ErrorLine key={name} text={errors[name]} isBelowField />
      ))}
      <ErrorLine text={serverError} isBelowField />
      {isPasswordChanged ? <Text style={styles.success}>Пароль изменён</Text> : null}
      <Pressable accessibilityRole="button" style={styles.button} disabled={isBusy} onPress={submit}>
        {isBusy ? (
          <ActivityIndicator color={colors.onAccent} />
        ) : (
          <Text style={styles.buttonText}>Изменить пароль</Text>
        )}
      </Pressable>
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  success: { marginTop: 6, marginLeft: 4, color: colors.online, fontSize: 13 },
  button: {
    alignItems: 'center',
    marginTop: 12,
    paddingVertical: 13,
    borderRadius: 12,
    backgroundColor: colors.accent,
  },
  buttonText: { color: colors.onAccent, fontSize: 16, fontWeight: '600' },
}));
