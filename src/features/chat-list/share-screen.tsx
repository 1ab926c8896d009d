import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function ShareScreen() {
  return <UnbuiltScreen title="Отправить в чат" />;
}
