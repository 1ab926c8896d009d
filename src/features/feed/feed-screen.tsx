import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function FeedScreen() {
  return <UnbuiltScreen area="feed" title="Лента" />;
}
