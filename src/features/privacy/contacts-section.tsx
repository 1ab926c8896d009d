import { useEffect, useState } from 'react';
import { AccountChangedError } from '@/core/current-account';
import { canUsePhoneBook } from '@/platform/address-book';
import {
  getContactSyncSettings,
  setFrequentContactsHintEnabled,
  setSyncContactsEnabled,
} from '@/storage/ui-state';
import { toast } from '@/store/toast';
import { SettingsSection } from '@/ui/settings-page';
import { SettingsRow } from '@/ui/settings-row';
import { useTheme } from '@/ui/theme/use-theme';
import { SwitchRow } from '../settings/switch-row';
import { runImportNow } from './contact-privacy';

type SyncSettings = Awaited<ReturnType<typeof getContactSyncSettings>>;

const SAVE_SETTING: Record<keyof SyncSettings, (isOn: boolean) => Promise<void>> = {
  syncContactsEnabled: setSyncContactsEnabled,
  frequentContactsHintEnabled: setFrequentContactsHintEnabled,
};

/** Reads the settings again when `version` changes: deleting imported contacts turns one off. */
function useSyncSettings(version: number) {
  const [settings, setSettings] = useState({ syncContactsEnabled: true, frequentContactsHintEnabled: true });
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new version triggers another read
  useEffect(() => {
    getContactSyncSettings().then(setSettings, () => {}); // on failure the switches stay as they are
  }, [version]);
  const change = async (field: keyof SyncSettings, isOn: boolean) => {
    setSettings((previous) => ({ ...previous, [field]: isOn }));
    try {
      await SAVE_SETTING[field](isOn);
    } catch (error) {
      if (error instanceof AccountChangedError) return;
      setSettings((previous) => ({ ...previous, [field]: !isOn }));
      toast('Не удалось сохранить настройку');
    }
  };
  return { settings, change };
}

interface ContactsSectionProps {
  isDeleting: boolean;
  /** How many times imported contacts have been deleted. */
  deletionCount: number;
  onDelete(): void;
}

export function ContactsSection({ isDeleting, deletionCount, onDelete }: ContactsSectionProps) {
  const { colors } = useTheme();
  const { settings, change } = useSyncSettings(deletionCount);
  const [isImporting, setImporting] = useState(false);
  const importNow = async () => {
    setImporting(true);
    const message = await runImportNow();
    if (message) toast(message);
    setImporting(false);
  };
  const renderSwitch = (field: keyof SyncSettings, title: string) => (
    <SwitchRow title={title} value={settings[field]} onChange={(isOn) => void change(field, isOn)} />
  );
  return (
    <SettingsSection
      label="Контакты"
      hint="Показывать пользователей, которым Вы часто пишете, вверху в разделе поиска."
    >
      <SettingsRow
        title="Удалить импортированные контакты"
        titleColor={colors.danger}
        busy={isDeleting}
        onPress={onDelete}
      />
      {canUsePhoneBook ? (
        <SettingsRow
          title="Импортировать контакты сейчас"
          busy={isImporting}
          onPress={() => void importNow()}
        />
      ) : null}
      {canUsePhoneBook ? renderSwitch('syncContactsEnabled', 'Синхронизировать контакты') : null}
      {renderSwitch('frequentContactsHintEnabled', 'Подсказка людей при поиске')}
    </SettingsSection>
  );
}
