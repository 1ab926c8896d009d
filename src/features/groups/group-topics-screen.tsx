import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function GroupTopicsScreen() {
  return <UnbuiltScreen title="Темы" />;
}
