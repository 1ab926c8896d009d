import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function StickerPackScreen() {
  return <UnbuiltScreen title="Набор стикеров" />;
}
