import Feather from '@expo/vector-icons/Feather';
import { ActivityIndicator, Pressable, View } from 'react-native';
import { Avatar } from '@/ui/avatar';
import { Card, CardTextInput, type CardTextInputProps } from '@/ui/cards';
import { hitArea } from '@/ui/hit-area';
import { pressFade } from '@/ui/press-fill';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';

interface SaveControlProps {
  form: { isSaving: boolean; canSave: boolean; save(): Promise<void> };
}

/** The tick in the header of a page on which something is changed. */
export function SaveControl({ form }: SaveControlProps) {
  const { colors } = useTheme();
  if (form.isSaving) return <ActivityIndicator size="small" color={colors.accent} />;
  return (
    <Pressable
      {...hitArea(12)}
      disabled={!form.canSave}
      accessibilityRole="button"
      accessibilityLabel="Сохранить"
      onPress={() => void form.save()}
    >
      <Feather name="check" size={24} color={form.canSave ? colors.accent : colors.textSecondary} />
    </Pressable>
  );
}

interface PictureAndNameProps extends Pick<CardTextInputProps, 'placeholder' | 'value' | 'onChangeText'> {
  form: { shownName: string; avatar: string | null; isSaving: boolean; pickAvatar(): Promise<void> };
}

export function PictureAndName({ form, ...field }: PictureAndNameProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <View style={styles.row}>
      <Pressable
        style={pressFade(null)}
        disabled={form.isSaving}
        accessibilityRole="button"
        accessibilityLabel="Выбрать фото"
        onPress={() => void form.pickAvatar()}
      >
        <Avatar size={56} name={form.shownName} color={colors.notificationIcon} uri={form.avatar} />
      </Pressable>
      <View style={styles.name}>
        <Card>
          <CardTextInput {...field} maxLength={60} />
        </Card>
      </View>
    </View>
  );
}

const useStyles = makeStyles(() => ({
  row: { flexDirection: 'row', alignItems: 'center', gap: 14 },
  name: { flex: 1, minWidth: 0 },
}));
