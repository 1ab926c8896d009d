import { type ComponentRef, type ComponentType, useRef } from 'react';
import { StyleSheet, View } from 'react-native';
import { AccountScreen } from '@/features/auth/account-page';
import { SecretariesScreen } from '@/features/bots/secretaries-screen';
import { ParentalScreen } from '@/features/privacy/parental/parental-page';
import { PrivacyScreen } from '@/features/privacy/privacy-page';
import { SecurityScreen } from '@/features/privacy/security-page';
import { AppearanceScreen } from '@/features/settings/appearance/appearance-page';
import { DevicesScreen } from '@/features/settings/devices-page';
import { NotificationsScreen } from '@/features/settings/notifications/notifications-page';
import { StorageScreen } from '@/features/settings/storage/storage-page';
import { SpacesScreen } from '@/features/spaces/spaces-screen';
import { useLayerFocus } from '@/ui/back-press';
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

/** Renders the screen of a settings route in the right pane, beside the profile tab. */
export function WideSettingsPage({ page }: { page: WidePageId }) {
  const Screen = SCREENS[page];
  const layer = useRef<ComponentRef<typeof View>>(null);
  useLayerFocus(layer);
  return (
    <WidePageContext value={true}>
      <View ref={layer} style={styles.page} tabIndex={-1}>
        <Screen />
      </View>
    </WidePageContext>
  );
}

const styles = StyleSheet.create({ page: { flex: 1, outlineWidth: 0 } });
