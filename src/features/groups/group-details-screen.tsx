import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function GroupDetailsScreen() {
  return <UnbuiltScreen title="О группе" />;
}
