import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function RingtoneScreen() {
  return <UnbuiltScreen title="Мелодия звонка" />;
}
