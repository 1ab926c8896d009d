import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function LoginScreen() {
  return <UnbuiltScreen title="Вход" />;
}
