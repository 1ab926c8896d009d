import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function JoinRequestsScreen() {
  return <UnbuiltScreen area="groups" title="Заявки на вступление" />;
}
