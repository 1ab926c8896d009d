import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function NewGroupScreen() {
  return <UnbuiltScreen title="Новая группа" />;
}
