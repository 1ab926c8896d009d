import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function StorageScreen() {
  return <UnbuiltScreen area="settings" title="Хранилище" />;
}
