import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function SecretChatsScreen() {
  return <UnbuiltScreen title="Скрытые чаты" />;
}
