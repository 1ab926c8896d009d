import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function AppearanceScreen() {
  return <UnbuiltScreen title="Оформление" />;
}
