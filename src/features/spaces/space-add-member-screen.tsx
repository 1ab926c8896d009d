import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function SpaceAddMemberScreen() {
  return <UnbuiltScreen area="spaces" title="Добавить участника" />;
}
