import { useState } from 'react';
import { useStore } from 'zustand';
import { getParentalMe } from '@/api/parental-api';
import { getMyPrivacy, updateMyPrivacy } from '@/api/users-api';
import type { PrivacyAudience, PrivacyField, PrivacySettings } from '@/model/types/people';
import { createServerSettingsStore } from '@/store/server-settings';
import { usePageQuery } from '@/ui/use-page-query';

export function usePrivacy() {
  const [store] = useState(() =>
    createServerSettingsStore<PrivacySettings>({ load: getMyPrivacy, save: updateMyPrivacy }),
  );
  const { settings, saving, choose } = useStore(store);
  const [error, setError] = useState<string | null>(null);
  const { loadError } = usePageQuery(
    'privacy',
    () => store.getState().load(),
    'Не удалось загрузить настройки — проверьте соединение',
  );
  // Without a response nothing is locked: the server enforces its rules anyway.
  const { value: status } = usePageQuery('parental', getParentalMe);

  const change = (field: PrivacyField, audience: PrivacyAudience) =>
    choose(field, audience).then(
      () => setError(null),
      () => setError('Не удалось сохранить — проверьте соединение'),
    );
  return { settings, saving, loadError, error, isChild: status?.isChild === true, change };
}
