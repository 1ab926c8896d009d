import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function TopicEditScreen() {
  return <UnbuiltScreen area="groups" title="Тема" />;
}
