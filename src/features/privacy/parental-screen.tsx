import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function ParentalScreen() {
  return <UnbuiltScreen area="family" title="Родительский контроль" />;
}
