import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function VerifyRedirect() {
  return <UnbuiltScreen title="Регистрация" />;
}
