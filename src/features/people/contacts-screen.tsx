import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function ContactsScreen() {
  return <UnbuiltScreen title="Контакты" />;
}
