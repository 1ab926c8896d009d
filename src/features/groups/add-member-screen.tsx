import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function AddMemberScreen() {
  return <UnbuiltScreen title="Добавить участника" />;
}
