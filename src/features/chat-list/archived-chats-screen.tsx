import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function ArchivedChatsScreen() {
  return <UnbuiltScreen title="Архив" />;
}
