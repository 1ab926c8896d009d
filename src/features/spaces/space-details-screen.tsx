import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function SpaceDetailsScreen() {
  return <UnbuiltScreen area="spaces" title="Пространство" />;
}
