import Feather from '@expo/vector-icons/Feather';
import { useState } from 'react';
import { ActivityIndicator, Pressable, Text, TextInput, View } from 'react-native';
import { confirmAccountDeletion, requestAccountDeletion } from '@/api/users-api';
import { CODE_LENGTH, extractCode } from '@/model/account-rules';
import { ApiError } from '@/session/api-client';
import { confirmAction } from '@/store/alert-store';
import { useAppLockStore } from '@/store/app-lock-store';
import { ErrorLine } from '@/ui/error-line';
import { ModalCard } from '@/ui/modal-card';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { useRequest } from '@/ui/use-request';
import { getEmailCooldownSeconds } from './account-errors';
import { signOut } from './confirm-sign-out';
import { FieldSection } from './field-section';

export function DeleteAccountSection() {
  const styles = useStyles();
  const { colors } = useTheme();
  const { isBusy, error, run } = useRequest();
  const [isCodeDialogOpen, setCodeDialogOpen] = useState(false);

  const requestCode = () =>
    run(async () => {
      await requestAccountDeletion().catch((reason) => {
        if (!getEmailCooldownSeconds(reason)) throw reason; // on cooldown the last code is still valid
      });
      setCodeDialogOpen(true);
    }, 'Не удалось отправить код — проверьте соединение');

  const confirmDeletion = () =>
    confirmAction(
      'Удалить аккаунт?',
      'Это необратимо. Аккаунт будет деактивирован, вход станет невозможен. На почту придёт код подтверждения.',
      'Далее',
      requestCode,
    );

  return (
    <FieldSection label="Удаление аккаунта" error={error}>
      <Pressable accessibilityRole="button" disabled={isBusy} style={styles.button} onPress={confirmDeletion}>
        {isBusy ? (
          <ActivityIndicator size="small" color={colors.danger} />
        ) : (
          <>
            <Feather name="trash-2" size={18} color={colors.danger} />
            <Text style={styles.buttonText}>Удалить аккаунт</Text>
          </>
        )}
      </Pressable>
      {isCodeDialogOpen ? <CodeDialog onClose={() => setCodeDialogOpen(false)} /> : null}
    </FieldSection>
  );
}

function CodeDialog({ onClose }: { onClose(): void }) {
  const styles = useStyles();
  const { colors } = useTheme();
  const [code, setCode] = useState('');
  const { isBusy, error, run } = useRequest();
  const isDisabled = isBusy || code.length !== CODE_LENGTH;

  const confirm = async () => {
    if (isDisabled) return;
    await run(
      async () => {
        await confirmAccountDeletion(code);
        onClose();
        // The PIN must not outlive the account, but a failure to remove it must not prevent signing out.
        await useAppLockStore
          .getState()
          .disablePin()
          .catch(() => {});
        await signOut();
      },
      (reason) =>
        reason instanceof ApiError && reason.status === 400
          ? 'Неверный или устаревший код'
          : 'Не удалось подтвердить — проверьте соединение',
    );
  };

  const close = () => !isBusy && onClose();
  return (
    <ModalCard onRequestClose={close} onPressOutside={close}>
      <Text style={styles.title} accessibilityRole="header">
        Код подтверждения
      </Text>
      <Text style={styles.hint}>Мы отправили 6-значный код на вашу почту</Text>
      <TextInput
        style={styles.code}
        value={code}
        onChangeText={(text) => setCode(extractCode(text))}
        placeholder="000000"
        placeholderTextColor={colors.textSecondary}
        accessibilityLabel="Код подтверждения"
        keyboardType="number-pad"
        autoFocus
      />
      <ErrorLine text={error} style={styles.error} />
      <View style={styles.buttons}>
        <Pressable accessibilityRole="button" disabled={isBusy} style={styles.cancel} onPress={onClose}>
          <Text style={styles.cancelText}>Отмена</Text>
        </Pressable>
        <Pressable
          accessibilityRole="button"
          disabled={isDisabled}
          style={[styles.delete, isDisabled && styles.dim]}
          onPress={confirm}
        >
          {isBusy ? (
            <ActivityIndicator size="small" color="#FFFFFF" />
          ) : (
            <Text style={styles.deleteText}>Удалить</Text>
          )}
        </Pressable>
      </View>
    </ModalCard>
  );
}

const useStyles = makeStyles((colors) => ({
  button: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: 10,
    minHeight: 48,
    borderRadius: 14,
    borderWidth: 1,
    borderColor: colors.danger,
  },
  buttonText: { color: colors.danger, fontSize: 15, fontWeight: '600' },
  title: { color: colors.text, fontSize: 18, fontWeight: '700', textAlign: 'center' },
  hint: { marginTop: 6, color: colors.textSecondary, fontSize: 14, textAlign: 'center' },
  code: {
    marginTop: 16,
    paddingVertical: 12,
    borderRadius: 12,
    backgroundColor: colors.fillSubtle,
    color: colors.text,
    fontSize: 26,
    letterSpacing: 10,
    textAlign: 'center',
  },
  error: { marginTop: 8, fontSize: 13, lineHeight: 18, textAlign: 'center' },
  buttons: { flexDirection: 'row', gap: 10, marginTop: 16 },
  cancel: {
    flex: 1,
    alignItems: 'center',
    paddingVertical: 12,
    borderRadius: 12,
    backgroundColor: colors.fillSubtle,
  },
  cancelText: { color: colors.text, fontSize: 15, fontWeight: '600' },
  delete: {
    flex: 1,
    alignItems: 'center',
    paddingVertical: 12,
    borderRadius: 12,
    backgroundColor: colors.danger,
  },
  deleteText: { color: '#FFFFFF', fontSize: 15, fontWeight: '600' },
  dim: { opacity: 0.5 },
}));
