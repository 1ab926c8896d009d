import { View } from 'react-native';
import { SectionLabel } from '@/ui/section-label';
import { SettingsPage } from '@/ui/settings-page';
import { createSettingsRoute } from '@/ui/wide-layout';
import { AppLockSection } from './app-lock-section';
import { KeyBackupSection } from './key-backup-section';
import { PasswordSection } from './password-section';

export function SecurityPage() {
  return (
    <SettingsPage title="Безопасность">
      <PasswordSection />
      <KeyBackupSection />
      <View>
        <SectionLabel>Вход по коду</SectionLabel>
        <AppLockSection />
      </View>
    </SettingsPage>
  );
}

export const SecurityScreen = createSettingsRoute('security', SecurityPage);
