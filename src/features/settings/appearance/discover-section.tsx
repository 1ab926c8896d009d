import { useEffect, useState } from 'react';
import { useStore } from 'zustand';
import { AccountChangedError } from '@/core/current-account';
import { useAuthStore } from '@/store/auth-store';
import { createServerSettingsStore } from '@/store/server-settings';
import { useThemeStore } from '@/store/theme-store';
import { toast } from '@/store/toast';
import { SettingsSection } from '@/ui/settings-page';
import { SwitchRow } from '../switch-row';

/** Returns the value stored in the account, which takes precedence over the one on the device. */
const getSavedSettings = () => ({
  discoverEnabled: useAuthStore.getState().user?.discoverEnabled ?? useThemeStore.getState().discoverEnabled,
});

const createDiscoverSetting = () =>
  createServerSettingsStore({
    load: async () => getSavedSettings(),
    async save({ discoverEnabled = true }) {
      await useAuthStore.getState().updateDiscover(discoverEnabled);
      return getSavedSettings();
    },
  });

export function DiscoverSection() {
  const [store] = useState(createDiscoverSetting);
  const { settings, saving, choose } = useStore(store);
  const isDiscoverEnabled = useThemeStore((state) => state.discoverEnabled);
  useEffect(() => void store.getState().load(), [store]);

  const change = async (isOn: boolean) => {
    const { setSwitch } = useThemeStore.getState();
    setSwitch('discoverEnabled', isOn);
    try {
      await choose('discoverEnabled', isOn);
    } catch (error) {
      setSwitch('discoverEnabled', useAuthStore.getState().user?.discoverEnabled ?? !isOn);
      if (error instanceof AccountChangedError) return;
      toast('Не удалось сохранить — проверьте соединение');
    }
  };
  // While the new value is being saved, an update of the profile may set the old one on the device again.
  const isSaving = saving.size > 0;
  return (
    <SettingsSection label="Рекомендации">
      <SwitchRow
        icon="compass"
        title="Показывать «Вам может быть интересно»"
        hint="Чаты, каналы и приложения, которые могут быть вам интересны. Вы можете их отключить: тогда такие блоки в списке чатов не показываются."
        value={isSaving && settings ? settings.discoverEnabled : isDiscoverEnabled}
        onChange={(isOn) => void change(isOn)}
      />
    </SettingsSection>
  );
}
