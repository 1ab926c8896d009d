import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function RingtoneScreen() {
  return <UnbuiltScreen area="settings" title="Мелодия звонка" />;
}
