import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function SimilarBotsScreen() {
  return <UnbuiltScreen area="people" title="Похожие боты" />;
}
