import { useLocalSearchParams, useRouter } from 'expo-router';
import { EditFormScreen } from '@/features/communities/forms/edit-form-screen';
import { Card } from '@/ui/cards';
import { SettingsRow } from '@/ui/settings-row';
import { useSpaceForm } from './administration/use-space-form';

/** Edits the name, avatar and description of a space, and links to its groups. */
export function SpaceEditScreen() {
  const router = useRouter();
  const { spaceId } = useLocalSearchParams<{ spaceId: string }>();
  const form = useSpaceForm(spaceId);
  const params = { spaceId };
  return (
    <EditFormScreen
      form={form}
      namePlaceholder="Название пространства"
      descriptionPlaceholder="Описание пространства (необязательно)"
    >
      <Card divided>
        <SettingsRow
          title="Группы по умолчанию"
          subtitle="Новые участники пространства автоматически добавляются в выбранные группы"
          chevron
          onPress={() => router.push({ pathname: '/space/auto-join-groups', params })}
        />
        <SettingsRow
          title="Группы пространства"
          count={form.subject?.groupCount ?? 0}
          chevron
          onPress={() => router.push({ pathname: '/space/groups', params })}
        />
      </Card>
    </EditFormScreen>
  );
}
