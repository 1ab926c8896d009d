import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function SavedMessagesInfoScreen() {
  return <UnbuiltScreen area="groups" title="Избранное" />;
}
