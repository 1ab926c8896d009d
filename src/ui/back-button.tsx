import { type Href, useNavigation, usePathname, useRouter } from 'expo-router';
import { IconButton } from './icon-button';

/** The pages that the profile tab leads to. */
const SETTINGS =
  /^\/profile\/(?:account|appearance|blocked|devices|notifications|parental(?:-add|-child)?|privacy|ringtone|secretaries|security|spaces|storage)$/;

/** One screen back. A page that was opened by its address has nothing behind it: it leads to its tab. */
export function useGoBack(): () => void {
  const router = useRouter();
  const path = usePathname();
  return () => {
    if (router.canGoBack()) router.back();
    else router.replace(SETTINGS.test(path) ? '/(tabs)/profile' : '/');
  };
}

/** The same at the end of something that takes time: whoever has gone elsewhere meanwhile stays there. */
export function useGoBackFromHere(): () => void {
  const navigation = useNavigation();
  const goBack = useGoBack();
  return () => {
    if (navigation.isFocused()) goBack();
  };
}

/** The same for what leads on to another page. */
export function useGoOnFromHere(): (page: Href) => void {
  const navigation = useNavigation();
  const router = useRouter();
  return (page) => {
    if (navigation.isFocused()) router.replace(page);
  };
}

export function BackButton({ onPress, room }: { onPress: () => void; room: number }) {
  return (
    <IconButton
      icon="arrow-left"
      size={22}
      room={room}
      label="Назад"
      onPress={onPress}
      style={{ borderRadius: 4 }}
    />
  );
}
