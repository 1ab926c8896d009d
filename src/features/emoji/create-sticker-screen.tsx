import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function CreateStickerScreen() {
  return <UnbuiltScreen area="emoji" title="Новый стикер" />;
}
