import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function StickerPacksScreen() {
  return <UnbuiltScreen area="emoji" title="Стикеры" />;
}
