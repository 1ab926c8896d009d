import Feather from '@expo/vector-icons/Feather';
import { useState } from 'react';
import { ActivityIndicator, Pressable, View } from 'react-native';
import { AccountChangedError } from '@/core/current-account';
import { ImagePickerUnavailableError, pickAvatarDataUri } from '@/features/media/avatar/pick-avatar';
import { getAvatarColor, getDisplayName, resolveAvatarUri } from '@/model/people';
import type { SessionUser } from '@/model/types/session';
import { getErrorReason, isConnectionError } from '@/session/request-errors';
import { appAlert } from '@/store/alert-store';
import { useAuthStore } from '@/store/auth-store';
import { Avatar } from '@/ui/avatar';
import { pressFade } from '@/ui/press-fill';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';

function showFailure(error: unknown) {
  if (error instanceof AccountChangedError) return;
  if (error instanceof ImagePickerUnavailableError) {
    const text = 'Выбор фото недоступен в этой сборке — нужно пересобрать приложение.';
    return appAlert('Обновите приложение', text);
  }
  const reason = isConnectionError(error) ? null : getErrorReason(error);
  const text = 'Проверьте соединение и попробуйте снова.';
  appAlert('Не удалось обновить фото', [text, reason].filter(Boolean).join('\n\n'));
}

/** The signed-in user's avatar. A tap changes it. */
export function OwnAvatar({ user }: { user: SessionUser }) {
  const styles = useStyles();
  const { colors } = useTheme();
  const [isSaving, setSaving] = useState(false);

  const change = async () => {
    try {
      const dataUri = await pickAvatarDataUri();
      if (!dataUri) return;
      setSaving(true);
      await useAuthStore.getState().updateAvatar(dataUri);
    } catch (error) {
      showFailure(error);
    } finally {
      setSaving(false);
    }
  };
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel="Изменить фото"
      style={pressFade(null)}
      disabled={isSaving}
      onPress={() => void change()}
    >
      <Avatar
        size={96}
        name={getDisplayName(user)}
        color={getAvatarColor(user.id)}
        uri={resolveAvatarUri(user)}
      />
      <View style={styles.badge}>
        {isSaving ? (
          <ActivityIndicator size={14} color={colors.onAccent} />
        ) : (
          <Feather name="camera" size={14} color={colors.onAccent} />
        )}
      </View>
    </Pressable>
  );
}

const useStyles = makeStyles((colors) => ({
  badge: {
    position: 'absolute',
    right: -2,
    bottom: -2,
    width: 32,
    height: 32,
    alignItems: 'center',
    justifyContent: 'center',
    borderWidth: 2,
    borderColor: colors.background,
    borderRadius: 16,
    backgroundColor: colors.accent,
  },
}));
