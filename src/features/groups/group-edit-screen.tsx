import { useLocalSearchParams, useRouter } from 'expo-router';
import { ActivityIndicator, Text } from 'react-native';
import { FieldError } from '@/features/auth/account-field';
import { Card, CardDivider, CardTextInput } from '@/ui/cards';
import { SettingsRow } from '@/ui/settings-row';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { Toggle } from '@/ui/toggle';
import { PictureAndName, SaveControl } from './edit-form-parts';
import { FormScreen } from './form-screen';
import { type GroupForm, type GroupSwitch, useGroupForm } from './use-group-form';

/** Name, picture and description of a group or channel, and its settings, which count at once. */
export function GroupEditScreen() {
  const styles = useStyles();
  const { chatId } = useLocalSearchParams<{ chatId: string }>();
  const form = useGroupForm(chatId);
  return (
    <FormScreen title="Изменить" pageTitle="Изменить" headerRight={<SaveControl form={form} />}>
      {form.loadError ? (
        <Text style={styles.failed}>{form.loadError}</Text>
      ) : form.group ? (
        <Fields form={form} />
      ) : (
        <ActivityIndicator />
      )}
    </FormScreen>
  );
}

function Fields({ form }: { form: GroupForm }) {
  const isChannel = form.group?.isChannel;
  const pick = () => void form.pickAvatar();
  return (
    <>
      <PictureAndName
        form={form}
        placeholder={isChannel ? 'Название канала' : 'Название группы'}
        value={form.title}
        onChangeText={form.setTitle}
      />
      <Card>
        <SettingsRow icon="camera" title="Выбрать фотографию" onPress={form.isSaving ? undefined : pick} />
        <CardDivider />
        <CardTextInput
          placeholder={isChannel ? 'Описание канала (необязательно)' : 'Описание группы (необязательно)'}
          value={form.description}
          onChangeText={form.setDescription}
          maxLength={500}
          multiline
          minLines={4}
        />
      </Card>
      {form.switches.map((setting) => (
        <SwitchCard key={setting.label} setting={setting} />
      ))}
      {form.error ? <FieldError>{form.error}</FieldError> : null}
    </>
  );
}

function SwitchCard({ setting }: { setting: GroupSwitch }) {
  const router = useRouter();
  const { colors } = useTheme();
  const { label, hint, value, isBusy, change, leadsTo } = setting;
  return (
    <Card>
      <SettingsRow
        title={label}
        subtitle={hint}
        onPress={leadsTo && (() => router.push(leadsTo))}
        right={
          isBusy ? (
            <ActivityIndicator size="small" color={colors.accent} />
          ) : (
            <Toggle accessibilityLabel={label} value={value} onValueChange={(isOn) => void change(isOn)} />
          )
        }
      />
    </Card>
  );
}

const useStyles = makeStyles((colors) => ({
  failed: { marginTop: 40, color: colors.danger, fontSize: 15, textAlign: 'center' },
}));
