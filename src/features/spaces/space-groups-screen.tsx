import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function SpaceGroupsScreen() {
  return <UnbuiltScreen area="spaces" title="Группы" />;
}
