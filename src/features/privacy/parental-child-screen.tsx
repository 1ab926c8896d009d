import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function ParentalChildScreen() {
  return <UnbuiltScreen title="Ребёнок" />;
}
