import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function AutoJoinGroupsScreen() {
  return <UnbuiltScreen title="Группы по умолчанию" />;
}
