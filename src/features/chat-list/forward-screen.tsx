import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function ForwardScreen() {
  return <UnbuiltScreen area="forwarding" title="Переслать" />;
}
