import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function UserProfileScreen() {
  return <UnbuiltScreen area="people" title="Профиль" />;
}
