import { useWidePageRedirect } from '@/ui/wide-layout';
import { NotificationsPage } from './notifications-page';

export function NotificationsScreen() {
  return useWidePageRedirect('notifications') ? null : <NotificationsPage />;
}
