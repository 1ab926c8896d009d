import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function JoinRequestsScreen() {
  return <UnbuiltScreen title="Заявки на вступление" />;
}
