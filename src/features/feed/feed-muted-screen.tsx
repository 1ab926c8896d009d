import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function FeedMutedScreen() {
  return <UnbuiltScreen area="feed" title="Скрытое в ленте" />;
}
