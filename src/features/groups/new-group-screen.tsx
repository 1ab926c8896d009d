import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function NewGroupScreen() {
  return <UnbuiltScreen area="groups" title="Новая группа" />;
}
