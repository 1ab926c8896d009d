import { ProfileScreen } from '@/features/people/profile-screen';
import { useFetchedAhead } from '@/shell/use-fetched-ahead';

const fetchSettingsPages = () =>
  Promise.all([
    import('../profile/account'),
    import('../profile/appearance'),
    import('../profile/devices'),
    import('../profile/notifications'),
    import('../profile/parental'),
    import('../profile/privacy'),
    import('../profile/security'),
    import('../profile/spaces'),
    import('../profile/storage'),
  ]);

export default function ProfileRoute() {
  useFetchedAhead(fetchSettingsPages);
  return <ProfileScreen />;
}
