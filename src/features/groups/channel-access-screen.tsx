import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function ChannelAccessScreen() {
  return <UnbuiltScreen area="groups" title="Доступ к каналу" />;
}
