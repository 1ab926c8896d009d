import { useState } from 'react';
import { useStore } from 'zustand';
import { getParentalMe } from '@/api/parental-api';
import { getMyPrivacy, updateMyPrivacy } from '@/api/users-api';
import type { PrivacyAudience, PrivacyField, PrivacySettings } from '@/model/types/people';
import { createSavedSettings } from '@/store/saved-settings';
import { useContents } from '@/ui/use-contents';

export function usePrivacy() {
  const [store] = useState(() =>
    createSavedSettings<PrivacySettings>({ load: getMyPrivacy, save: updateMyPrivacy }),
  );
  const { settings, saving, choose } = useStore(store);
  const [error, setError] = useState<string | null>(null);
  const { missing } = useContents(
    'privacy',
    () => store.getState().load(),
    'Не удалось загрузить настройки — проверьте соединение',
  );
  // Without a response nothing is locked: the server enforces its rules anyway.
  const { value: status } = useContents('parental', getParentalMe);

  const change = (field: PrivacyField, audience: PrivacyAudience) =>
    choose(field, audience).then(
      () => setError(null),
      () => setError('Не удалось сохранить — проверьте соединение'),
    );
  return { settings, saving, missing, error, isChild: status?.isChild === true, change };
}
