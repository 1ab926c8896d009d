import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function CallsScreen() {
  return <UnbuiltScreen area="calls" title="Звонки" />;
}
