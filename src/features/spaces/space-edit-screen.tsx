import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function SpaceEditScreen() {
  return <UnbuiltScreen title="Изменить пространство" />;
}
