import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function PrivacyScreen() {
  return <UnbuiltScreen area="privacy" title="Конфиденциальность" />;
}
