import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function BlockedUsersScreen() {
  return <UnbuiltScreen area="people" title="Заблокированные" />;
}
