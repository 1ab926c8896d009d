import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function ResolveProfileByUsernameScreen() {
  return <UnbuiltScreen title="Профиль" />;
}
