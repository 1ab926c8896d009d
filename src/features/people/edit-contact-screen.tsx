import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function EditContactScreen() {
  return <UnbuiltScreen area="people" title="Изменить контакт" />;
}
