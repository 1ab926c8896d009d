import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function ChatListScreen() {
  return <UnbuiltScreen title="Чаты" />;
}
