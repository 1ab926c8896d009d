import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function GetStickersLink() {
  return <UnbuiltScreen area="emoji" title="Стикеры" />;
}
