import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function AddMemberScreen() {
  return <UnbuiltScreen area="groups" title="Добавить участника" />;
}
