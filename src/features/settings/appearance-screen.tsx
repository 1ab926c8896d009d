import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function AppearanceScreen() {
  return <UnbuiltScreen area="settings" title="Оформление" />;
}
