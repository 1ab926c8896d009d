import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function AccountScreen() {
  return <UnbuiltScreen title="Аккаунт" />;
}
