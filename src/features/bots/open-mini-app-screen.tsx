import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function OpenMiniAppFromLinkScreen() {
  return <UnbuiltScreen title="Мини-приложение" />;
}
