import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function DevicesScreen() {
  return <UnbuiltScreen title="Устройства" />;
}
