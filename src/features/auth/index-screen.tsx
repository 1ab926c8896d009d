import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function Index() {
  return <UnbuiltScreen title="Kestrup" />;
}
