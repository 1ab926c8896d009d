import { type Href, useNavigation, useRouter, useSegments } from 'expo-router';
import { IconButton } from './icon-button';

/**
 * Pages about other users. All others in the profile folder are settings, which return to the profile tab.
 */
const OTHER_USER_PAGES = ['[userId]', 'edit-contact', 'similar-bots', 'u'];

/** Goes back one screen. A page opened by its URL has no previous screen and goes to its tab instead. */
export function useGoBack(): () => void {
  const router = useRouter();
  const [folder, page = ''] = useSegments() as string[];
  const isSettingsPage = folder === 'profile' && !OTHER_USER_PAGES.includes(page);
  return () => {
    if (router.canGoBack()) router.back();
    else router.replace(isSettingsPage ? '/(tabs)/profile' : '/');
  };
}

/** Like `useGoBack`, for after a request: does nothing if the user has left the screen in the meantime. */
export function useGoBackIfFocused(): () => void {
  const navigation = useNavigation();
  const goBack = useGoBack();
  return () => {
    if (navigation.isFocused()) goBack();
  };
}

/**
 * Opens another page instead of this one. If the user has left the screen in the meantime, it is replaced
 * when they return.
 */
export function useReplaceScreen(): (page: Href) => void {
  const navigation = useNavigation();
  const router = useRouter();
  return (page) => {
    if (navigation.isFocused()) return router.replace(page);
    const stopListening = navigation.addListener('focus', () => {
      stopListening();
      router.replace(page);
    });
  };
}

export function BackButton({ onPress, hitSlop }: { onPress: () => void; hitSlop: number }) {
  return (
    <IconButton
      icon="arrow-left"
      size={22}
      hitSlop={hitSlop}
      label="Назад"
      onPress={onPress}
      style={{ borderRadius: 4 }}
    />
  );
}
