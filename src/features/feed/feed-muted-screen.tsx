import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function FeedMutedScreen() {
  return <UnbuiltScreen title="Скрытое в ленте" />;
}
