import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function EditContactScreen() {
  return <UnbuiltScreen title="Изменить контакт" />;
}
