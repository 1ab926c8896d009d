import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function SpacesScreen() {
  return <UnbuiltScreen title="Пространства" />;
}
