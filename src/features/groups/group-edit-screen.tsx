import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function GroupEditScreen() {
  return <UnbuiltScreen title="Изменить группу" />;
}
