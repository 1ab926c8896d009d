import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function ForgotPasswordScreen() {
  return <UnbuiltScreen title="Восстановление пароля" />;
}
