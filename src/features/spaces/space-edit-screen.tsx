import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function SpaceEditScreen() {
  return <UnbuiltScreen area="spaces" title="Изменить пространство" />;
}
