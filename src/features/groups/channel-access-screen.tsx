import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function ChannelAccessScreen() {
  return <UnbuiltScreen title="Доступ к каналу" />;
}
