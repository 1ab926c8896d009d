import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function ContactsScreen() {
  return <UnbuiltScreen area="people" title="Контакты" />;
}
