import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function GroupEditScreen() {
  return <UnbuiltScreen area="groups" title="Изменить группу" />;
}
