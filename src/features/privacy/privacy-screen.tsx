import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function PrivacyScreen() {
  return <UnbuiltScreen title="Конфиденциальность" />;
}
