import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function ParentalChildScreen() {
  return <UnbuiltScreen area="family" title="Ребёнок" />;
}
