import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function NewCallScreen() {
  return <UnbuiltScreen area="calls" title="Новый звонок" />;
}
