import { ProfileScreen } from '@/features/people/profile-screen';
import { usePreloadScreen } from '@/shell/use-preload-screen';
import type { WidePageId } from '@/ui/wide-layout';

const PAGES: Record<WidePageId, () => Promise<unknown>> = {
  account: () => import('../profile/account'),
  appearance: () => import('../profile/appearance'),
  devices: () => import('../profile/devices'),
  notifications: () => import('../profile/notifications'),
  parental: () => import('../profile/parental'),
  privacy: () => import('../profile/privacy'),
  secretaries: () => import('../profile/secretaries'),
  security: () => import('../profile/security'),
  spaces: () => import('../profile/spaces'),
  storage: () => import('../profile/storage'),
};
const fetchSettingsPages = () => Promise.all(Object.values(PAGES).map((fetchPage) => fetchPage()));

export default function ProfileRoute() {
  usePreloadScreen(fetchSettingsPages);
  return <ProfileScreen />;
}
