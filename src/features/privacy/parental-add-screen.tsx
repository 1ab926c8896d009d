import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function ParentalAddScreen() {
  return <UnbuiltScreen title="Добавить ребёнка" />;
}
