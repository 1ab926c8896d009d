import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function ChatScreen() {
  return <UnbuiltScreen title="Чат" />;
}
