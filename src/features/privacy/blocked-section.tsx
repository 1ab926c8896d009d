import { useRouter } from 'expo-router';
import { useEffect } from 'react';
import { useBlockedUsersStore } from '@/store/blocked-users-store';
import { SettingsSection } from '@/ui/settings-page';
import { SettingsRow } from '@/ui/settings-row';

export function BlockedSection() {
  const router = useRouter();
  const count = useBlockedUsersStore(({ loadedFor, ids }) => (loadedFor ? ids.size : 0));
  useEffect(() => {
    useBlockedUsersStore
      .getState()
      .load()
      .catch(() => {}); // the row leads on without a number
  }, []);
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
