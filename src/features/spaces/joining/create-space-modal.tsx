import Feather from '@expo/vector-icons/Feather';
import { useRef, useState } from 'react';
import { Pressable, Text, TextInput, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useAvatarChoice } from '@/features/communities/forms/use-avatar-choice';
import { isSpaceLimitReachedError, SPACE_LIMIT_MESSAGE } from '@/features/communities/joining/space-limits';
import { hasAlnumEdges, TITLE_RULE } from '@/model/profile-rules';
import { Avatar } from '@/ui/avatar';
import { Button } from '@/ui/button';
import { ErrorLine } from '@/ui/error-line';
import { ModalCard } from '@/ui/modal-card';
import { pressFade } from '@/ui/press-fill';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { useRequest } from '@/ui/use-request';
import { useWideLayout } from '@/ui/wide-layout';

interface CreateSpaceModalProps {
  visible: boolean;
  onClose(): void;
  /** Rejects with the error of the request that failed. */
  onCreate(name: string, avatar?: string | null): Promise<unknown>;
}

export function CreateSpaceModal({ visible, ...form }: CreateSpaceModalProps) {
  return visible ? <CreateSpaceForm {...form} /> : null;
}

function CreateSpaceForm({ onClose, onCreate }: Omit<CreateSpaceModalProps, 'visible'>) {
  const styles = useStyles();
  const { colors, scheme } = useTheme();
  const { bottom } = useSafeAreaInsets();
  const isWide = useWideLayout();
  const [name, setName] = useState('');
  const { isBusy, error, setError, run } = useRequest();
  const { avatar, pickAvatar } = useAvatarChoice(null, setError);
  const isClosed = useRef(false);
  const close = () => {
    if (isClosed.current) return; // another form may be open by now
    isClosed.current = true;
    onClose();
  };

  const create = async () => {
    if (isBusy) return;
    const trimmedName = name.trim();
    if (!trimmedName) return setError('Введите название');
    if (!hasAlnumEdges(trimmedName)) return setError(TITLE_RULE);
    await run(
      () => onCreate(trimmedName, avatar).then(close),
      (reason) =>
        isSpaceLimitReachedError(reason)
          ? SPACE_LIMIT_MESSAGE
          : 'Не удалось сохранить — проверьте соединение',
    );
  };

  return (
    <ModalCard
      onRequestClose={close}
      onPressOutside={isBusy ? undefined : close}
      style={isWide ? styles.card : [styles.sheet, { paddingBottom: bottom + 20 }]}
    >
      <Text style={styles.title} accessibilityRole="header">
        Новое пространство
      </Text>
      <Pressable
        style={pressFade(styles.avatar)}
        disabled={isBusy}
        accessibilityRole="button"
        accessibilityLabel="Выбрать фото"
        onPress={() => void pickAvatar()}
      >
        <Avatar size={72} name={name.trim() || 'Пространство'} color={colors.notificationIcon} uri={avatar} />
        <View style={styles.camera}>
          <Feather name="camera" size={13} color={colors.onAccent} />
        </View>
      </Pressable>
      <TextInput
        style={styles.field}
        value={name}
        onChangeText={setName}
        placeholder="Название пространства"
        accessibilityLabel="Название пространства"
        placeholderTextColor={colors.textSecondary}
        selectionColor={colors.accent}
        keyboardAppearance={scheme}
        maxLength={60}
        autoFocus
        submitBehavior="submit"
        onSubmitEditing={() => void create()}
      />
      <ErrorLine text={error} style={styles.error} />
      <View style={styles.buttons}>
        <Button label="Отмена" variant="quiet" disabled={isBusy} style={styles.button} onPress={close} />
        <Button label="Создать" busy={isBusy} style={styles.button} onPress={() => void create()} />
      </View>
    </ModalCard>
  );
}

const useStyles = makeStyles((colors) => ({
  card: { maxWidth: 520 },
  // Covers the margin between the card and the edges of the window.
  sheet: {
    width: 'auto',
    maxWidth: 'auto',
    alignSelf: 'stretch',
    marginTop: 'auto',
    marginHorizontal: -20,
    marginBottom: -20,
    borderBottomLeftRadius: 0,
    borderBottomRightRadius: 0,
  },
  title: { color: colors.text, fontSize: 18, lineHeight: 24, fontWeight: '700', textAlign: 'center' },
  avatar: { alignSelf: 'center', marginVertical: 16 },
  camera: {
    position: 'absolute',
    right: -2,
    bottom: -2,
    width: 26,
    height: 26,
    alignItems: 'center',
    justifyContent: 'center',
    borderWidth: 2,
    borderColor: colors.surfaceElevated,
    borderRadius: 13,
    backgroundColor: colors.accent,
  },
  field: {
    minHeight: 48,
    paddingHorizontal: 14,
    borderRadius: 12,
    backgroundColor: colors.fillSubtle,
    color: colors.text,
    fontSize: 16,
  },
  error: { marginTop: 8 },
  buttons: { flexDirection: 'row', gap: 10, marginTop: 16 },
  button: { flex: 1 },
}));
