import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function ForwardScreen() {
  return <UnbuiltScreen title="Переслать" />;
}
