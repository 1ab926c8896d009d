import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function ScheduledMessagesScreen() {
  return <UnbuiltScreen title="Отложенные сообщения" />;
}
