import { LoginScreen } from '@/features/auth/login-screen';
import { useHasInteracted } from '@/platform/user-interaction';
import { usePreloadScreen } from '@/shell/use-preload-screen';

const fetchChats = () => Promise.all([import('./(tabs)/_layout'), import('./(tabs)/chats')]);

export default function LoginRoute() {
  // Loading their code only after the sign-in would delay the chats by another half second.
  usePreloadScreen(useHasInteracted() && fetchChats);
  return <LoginScreen />;
}
