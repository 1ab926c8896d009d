import type { ComponentType } from 'react';
import { AccountScreen } from '@/features/auth/account-screen';
import { SecretariesScreen } from '@/features/bots/secretaries-screen';
import { ParentalScreen } from '@/features/privacy/parental/parental-screen';
import { PrivacyScreen } from '@/features/privacy/privacy-screen';
import { SecurityScreen } from '@/features/privacy/security-screen';
import { AppearanceScreen } from '@/features/settings/appearance/appearance-screen';
import { DevicesScreen } from '@/features/settings/devices-screen';
import { NotificationsScreen } from '@/features/settings/notifications/notifications-screen';
import { StorageScreen } from '@/features/settings/storage/storage-screen';
import { SpacesScreen } from '@/features/spaces/spaces-screen';
import { WidePageContext, type WidePageId } from '@/ui/wide-layout';

const SCREENS: Record<WidePageId, ComponentType> = {
  account: AccountScreen,
  appearance: AppearanceScreen,
  devices: DevicesScreen,
  notifications: NotificationsScreen,
  parental: ParentalScreen,
  privacy: PrivacyScreen,
  secretaries: SecretariesScreen,
  security: SecurityScreen,
  spaces: SpacesScreen,
  storage: StorageScreen,
};

/** The screen of a settings route, in the right pane beside the profile tab. */
export function WideSettingsPage({ page }: { page: WidePageId }) {
  const Screen = SCREENS[page];
  return (
    <WidePageContext value={true}>
      <Screen />
    </WidePageContext>
  );
}
