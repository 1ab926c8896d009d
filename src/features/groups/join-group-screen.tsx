import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function JoinGroupScreen() {
  return <UnbuiltScreen title="Вступление" />;
}
