import { UnbuiltScreen } from '@/ui/unbuilt-screen';

export function OnboardingVerifyScreen() {
  return <UnbuiltScreen title="Регистрация" />;
}
