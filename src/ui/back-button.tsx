import { type Href, useNavigation, useRouter, useSegments } from 'expo-router';
import { IconButton } from './icon-button';

/** Pages of other people. All others in the folder of the profile are settings, to which its tab leads. */
const OF_OTHERS = ['[userId]', 'edit-contact', 'similar-bots', 'u'];

/** One screen back. A page that was opened by its address has nothing behind it: it leads to its tab. */
export function useGoBack(): () => void {
  const router = useRouter();
  const [folder, page = ''] = useSegments() as string[];
  return () => {
    if (router.canGoBack()) router.back();
    else router.replace(folder === 'profile' && !OF_OTHERS.includes(page) ? '/(tabs)/profile' : '/');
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
