import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function SpacesScreen() {
  return <UnbuiltScreen area="spaces" title="Пространства" />;
}
