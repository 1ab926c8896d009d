import { useRouter } from 'expo-router';
import { useBlockedUsersStore } from '@/store/blocked-users-store';
import { SettingsSection } from '@/ui/settings-page';
import { SettingsRow } from '@/ui/settings-row';
import { usePageQuery } from '@/ui/use-page-query';

export function BlockedSection() {
  const router = useRouter();
  const count = useBlockedUsersStore(({ loadedFor, ids }) => (loadedFor ? ids.size : 0));
  usePageQuery('blocked', () => useBlockedUsersStore.getState().load()); // on failure the row has no count
  return (
    <SettingsSection label="Блокировка">
      <SettingsRow
        chevron
        title="Заблокированные пользователи"
        count={count || undefined}
        onPress={() => router.push('/profile/blocked')}
      />
    </SettingsSection>
  );
}
