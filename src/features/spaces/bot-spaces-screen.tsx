import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function BotSpacesScreen() {
  return <UnbuiltScreen title="Пространства бота" />;
}
