import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function NewCallScreen() {
  return <UnbuiltScreen title="Новый звонок" />;
}
