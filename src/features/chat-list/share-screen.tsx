import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function ShareScreen() {
  return <UnbuiltScreen area="sharing" title="Отправить в чат" />;
}
