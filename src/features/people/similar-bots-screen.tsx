import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function SimilarBotsScreen() {
  return <UnbuiltScreen title="Похожие боты" />;
}
