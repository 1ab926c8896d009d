import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function GroupDetailsScreen() {
  return <UnbuiltScreen area="groups" title="О группе" />;
}
