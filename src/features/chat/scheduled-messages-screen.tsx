import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function ScheduledMessagesScreen() {
  return <UnbuiltScreen area="scheduling" title="Отложенные сообщения" />;
}
