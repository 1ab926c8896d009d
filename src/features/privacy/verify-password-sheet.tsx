import { useState } from 'react';
import { ActivityIndicator, Pressable, Text, TextInput, View } from 'react-native';
import { authService } from '@/api/auth-service';
import { ApiError } from '@/session/api-client';
import { useAuthStore } from '@/store/auth-store';
import { ErrorLine } from '@/ui/error-line';
import { ModalCard } from '@/ui/modal-card';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { useRequest } from '@/ui/use-request';

interface VerifyPasswordSheetProps {
  visible: boolean;
  title: string;
  onVerified(): void;
  onCancel(): void;
}

/** Error texts by response status. */
const ERROR_TEXTS: Record<number, string> = {
  401: 'Неверный пароль',
  429: 'Слишком много попыток — подождите несколько минут',
};

/** Requests the account password before a change that someone else with the unlocked phone must not make. */
export function VerifyPasswordSheet({ visible, title, onVerified, onCancel }: VerifyPasswordSheetProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const email = useAuthStore((state) => state.user?.email);
  const [password, setPassword] = useState('');
  const { isBusy, error, setError, run } = useRequest();

  const cancel = () => {
    if (isBusy) return;
    setPassword('');
    setError(null);
    onCancel();
  };

  const submit = async () => {
    if (!email || !password) return;
    await run(
      async () => {
        // Only verifies the password: the session in the response is not used.
        await authService.login({ email, password });
        setPassword('');
        onVerified();
      },
      (reason) =>
        (reason instanceof ApiError && ERROR_TEXTS[reason.status]) ||
        'Не удалось проверить — проверьте соединение',
    );
  };

  return (
    <ModalCard visible={visible} onRequestClose={cancel} onPressOutside={cancel}>
      <Text style={styles.title} accessibilityRole="header">
        {title}
      </Text>
      {email ? (
        <>
          <Text style={styles.hint}>Введите текущий пароль, чтобы продолжить</Text>
          <TextInput
            style={styles.field}
            value={password}
            onChangeText={(text) => {
              setPassword(text);
              setError(null);
            }}
            onSubmitEditing={submit}
            placeholder="Пароль"
            placeholderTextColor={colors.textSecondary}
            accessibilityLabel="Пароль"
            autoComplete="current-password"
            secureTextEntry
            autoFocus
          />
        </>
      ) : (
        <Text style={styles.hint}>
          Сначала добавьте почту на странице аккаунта: без неё пароль не проверить
        </Text>
      )}
      <ErrorLine text={error} style={styles.error} />
      <View style={styles.buttons}>
        <Pressable accessibilityRole="button" style={styles.cancel} disabled={isBusy} onPress={cancel}>
          <Text style={styles.cancelText}>Отмена</Text>
        </Pressable>
        <Pressable
          accessibilityRole="button"
          style={[styles.confirm, (!password || isBusy) && styles.confirmDisabled]}
          disabled={!password || isBusy}
          onPress={submit}
        >
          {isBusy ? (
            <ActivityIndicator size="small" color={colors.onAccent} />
          ) : (
            <Text style={styles.confirmText}>Подтвердить</Text>
          )}
        </Pressable>
      </View>
    </ModalCard>
  );
}

const useStyles = makeStyles((colors) => ({
  title: { color: colors.text, fontSize: 18, fontWeight: '700' },
  hint: { marginTop: 6, color: colors.textSecondary, fontSize: 14, lineHeight: 20 },
  field: {
    marginTop: 16,
    paddingHorizontal: 14,
    paddingVertical: 12,
    borderRadius: 12,
    borderWidth: 1,
    borderColor: colors.border,
    backgroundColor: colors.surface,
    color: colors.text,
    fontSize: 16,
  },
  error: { marginTop: 8 },
  buttons: { flexDirection: 'row', flexWrap: 'wrap', gap: 10, marginTop: 18 },
  cancel: {
    flex: 1,
    minWidth: 100,
    alignItems: 'center',
    paddingVertical: 12,
    borderRadius: 12,
    backgroundColor: colors.fillSubtle,
  },
  cancelText: { color: colors.text, fontSize: 15, fontWeight: '600' },
  confirm: {
    flex: 1,
    minWidth: 100,
    alignItems: 'center',
    paddingVertical: 12,
    borderRadius: 12,
    backgroundColor: colors.accent,
  },
  confirmDisabled: { opacity: 0.5 },
  confirmText: { color: colors.onAccent, fontSize: 15, fontWeight: '600' },
}));
