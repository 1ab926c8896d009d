import { useNavigation, useRouter } from 'expo-router';
import { IconButton } from './icon-button';

/** One screen back. A page that was opened by its address has nothing behind it: it leads to the start. */
export function useGoBack(): () => void {
  const router = useRouter();
  return () => {
    if (router.canGoBack()) router.back();
    else router.replace('/');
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
