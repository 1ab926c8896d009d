import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function ResolveProfileByUsernameScreen() {
  return <UnbuiltScreen area="people" title="Профиль" />;
}
