import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function GroupTopicsScreen() {
  return <UnbuiltScreen area="groups" title="Темы" />;
}
