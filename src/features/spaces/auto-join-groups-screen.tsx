import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function AutoJoinGroupsScreen() {
  return <UnbuiltScreen area="spaces" title="Группы по умолчанию" />;
}
