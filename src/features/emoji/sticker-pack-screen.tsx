import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function StickerPackScreen() {
  return <UnbuiltScreen area="emoji" title="Набор стикеров" />;
}
