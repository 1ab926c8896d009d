import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function SpaceAddMemberScreen() {
  return <UnbuiltScreen title="Добавить участника" />;
}
