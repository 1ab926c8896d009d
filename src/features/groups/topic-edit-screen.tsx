import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function TopicEditScreen() {
  return <UnbuiltScreen title="Тема" />;
}
