import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function OpenMiniAppFromLinkScreen() {
  return <UnbuiltScreen area="bots" title="Мини-приложение" />;
}
