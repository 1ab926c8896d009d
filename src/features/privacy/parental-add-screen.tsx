import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function ParentalAddScreen() {
  return <UnbuiltScreen area="family" title="Добавить ребёнка" />;
}
