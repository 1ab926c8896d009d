import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function GroupInviteScreen() {
  return <UnbuiltScreen area="groups" title="Приглашение" />;
}
