import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function SpaceGroupsScreen() {
  return <UnbuiltScreen title="Группы" />;
}
