import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function SecretariesScreen() {
  return <UnbuiltScreen area="bots" title="Секретари" />;
}
