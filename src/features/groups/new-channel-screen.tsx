import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function NewChannelScreen() {
  return <UnbuiltScreen area="groups" title="Новый канал" />;
}
