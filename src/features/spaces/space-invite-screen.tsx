import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function SpaceInviteScreen() {
  return <UnbuiltScreen area="spaces" title="Приглашение" />;
}
