import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function ActivateInviteScreen() {
  return <UnbuiltScreen title="Регистрация" />;
}
