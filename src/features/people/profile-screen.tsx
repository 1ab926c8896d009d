import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function ProfileScreen() {
  return <UnbuiltScreen title="Профиль" />;
}
