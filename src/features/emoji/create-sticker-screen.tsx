import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function CreateStickerScreen() {
  return <UnbuiltScreen title="Новый стикер" />;
}
