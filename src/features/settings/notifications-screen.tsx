import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function NotificationsScreen() {
  return <UnbuiltScreen area="settings" title="Уведомления" />;
}
