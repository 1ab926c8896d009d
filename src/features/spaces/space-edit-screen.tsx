import { useLocalSearchParams, useRouter } from 'expo-router';
import { ActivityIndicator, Text } from 'react-native';
import { FieldError } from '@/features/auth/account-field';
import { PictureAndName, SaveControl } from '@/features/groups/edit-form-parts';
import { FormScreen } from '@/features/groups/form-screen';
import type { Space } from '@/model/types/spaces';
import { Card, CardDivider, CardTextInput } from '@/ui/cards';
import { SettingsRow } from '@/ui/settings-row';
import { makeStyles } from '@/ui/theme/make-styles';
import { type SpaceForm, useSpaceForm } from './administration/use-space-form';

/** Name, picture and description of a space, and the ways to its groups. */
export function SpaceEditScreen() {
  const styles = useStyles();
  const { spaceId } = useLocalSearchParams<{ spaceId: string }>();
  const form = useSpaceForm(spaceId);
  return (
    <FormScreen title="Изменить" pageTitle="Изменить" headerRight={<SaveControl form={form} />}>
      {form.loadError ? (
        <Text style={styles.failed}>{form.loadError}</Text>
      ) : form.space ? (
        <>
          <Fields form={form} />
          <GroupRows space={form.space} />
        </>
      ) : (
        <ActivityIndicator />
      )}
    </FormScreen>
  );
}

function Fields({ form }: { form: SpaceForm }) {
  return (
    <>
      <PictureAndName
        form={form}
        placeholder="Название пространства"
        value={form.name}
        onChangeText={form.setName}
      />
      <Card>
        <SettingsRow
          icon="camera"
          title="Выбрать фотографию"
          onPress={form.isSaving ? undefined : () => void form.pickAvatar()}
        />
        <CardDivider />
        <CardTextInput
          placeholder="Описание пространства (необязательно)"
          value={form.description}
          onChangeText={form.setDescription}
          maxLength={500}
          multiline
          minLines={4}
        />
      </Card>
      {form.error ? <FieldError>{form.error}</FieldError> : null}
    </>
  );
}

function GroupRows({ space }: { space: Space }) {
  const router = useRouter();
  const params = { spaceId: space.id };
  return (
    <Card>
      <SettingsRow
        title="Группы по умолчанию"
        subtitle="Новые участники пространства автоматически добавляются в выбранные группы"
        chevron
        onPress={() => router.push({ pathname: '/space/auto-join-groups', params })}
      />
      <CardDivider />
      <SettingsRow
        title="Группы пространства"
        count={space.groupCount ?? 0}
        chevron
        onPress={() => router.push({ pathname: '/space/groups', params })}
      />
    </Card>
  );
}

const useStyles = makeStyles((colors) => ({
  failed: { marginTop: 40, color: colors.danger, fontSize: 15, textAlign: 'center' },
}));
