import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function JoinGroupScreen() {
  return <UnbuiltScreen area="groups" title="Вступление" />;
}
