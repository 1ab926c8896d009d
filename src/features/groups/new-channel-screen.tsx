import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function NewChannelScreen() {
  return <UnbuiltScreen title="Новый канал" />;
}
