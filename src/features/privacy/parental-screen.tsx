import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function ParentalScreen() {
  return <UnbuiltScreen title="Родительский контроль" />;
}
