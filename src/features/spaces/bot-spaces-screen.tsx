import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function BotSpacesScreen() {
  return <UnbuiltScreen area="spaces" title="Пространства бота" />;
}
