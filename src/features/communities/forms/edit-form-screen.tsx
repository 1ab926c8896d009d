import type { ReactNode } from 'react';
import { ActivityIndicator, Pressable, View } from 'react-native';
import { Avatar } from '@/ui/avatar';
import { Card, CardTextInput } from '@/ui/cards';
import { IconButton } from '@/ui/icon-button';
import { LoadingPlaceholder } from '@/ui/loading-placeholder';
import { pressFade } from '@/ui/press-fill';
import { SettingsRow } from '@/ui/settings-row';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { FormScreen } from './form-screen';
import type { EditForm } from './use-edit-form';

interface EditFormScreenProps {
  form: EditForm;
  namePlaceholder: string;
  descriptionPlaceholder: string;
  /** Shown below the fields once they have loaded. */
  children: ReactNode;
}

/** Edits the name, avatar and description of a group or space, with its other settings as children. */
export function EditFormScreen(props: EditFormScreenProps) {
  const { form, namePlaceholder, descriptionPlaceholder, children } = props;
  const styles = useStyles();
  return (
    <FormScreen
      title="Изменить"
      pageTitle="Изменить"
      headerRight={<SaveButton form={form} />}
      error={form.error}
    >
      {form.subject ? (
        <>
          <AvatarAndName form={form} placeholder={namePlaceholder} />
          <AvatarAndDescription form={form} placeholder={descriptionPlaceholder} />
          {children}
        </>
      ) : (
        <LoadingPlaceholder {...form.loadError} style={styles.waiting} />
      )}
    </FormScreen>
  );
}

function SaveButton({ form }: { form: EditForm }) {
  const { colors } = useTheme();
  if (form.isSaving) return <ActivityIndicator size="small" color={colors.accent} />;
  return (
    <IconButton
      icon="check"
      size={24}
      color={colors.accent}
      hitSlop={12}
      disabled={!form.canSave}
      label="Сохранить"
      onPress={() => void form.save()}
    />
  );
}

interface FieldProps {
  form: EditForm;
  placeholder: string;
}

function AvatarAndName({ form, placeholder }: FieldProps) {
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
        <Avatar size={56} name={form.displayName} color={colors.notificationIcon} uri={form.avatar} />
      </Pressable>
      <View style={styles.name}>
        <Card>
          <CardTextInput
            placeholder={placeholder}
            value={form.name}
            onChangeText={form.setName}
            maxLength={60}
          />
        </Card>
      </View>
    </View>
  );
}

function AvatarAndDescription({ form, placeholder }: FieldProps) {
  return (
    <Card divided>
      <SettingsRow
        icon="camera"
        title="Выбрать фотографию"
        onPress={form.isSaving ? undefined : () => void form.pickAvatar()}
      />
      <CardTextInput
        placeholder={placeholder}
        value={form.description}
        onChangeText={form.setDescription}
        maxLength={500}
        multiline
        minLines={4}
      />
    </Card>
  );
}

const useStyles = makeStyles(() => ({
  waiting: { marginTop: 40 },
  row: { flexDirection: 'row', alignItems: 'center', gap: 14 },
  name: { flex: 1, minWidth: 0 },
}));
