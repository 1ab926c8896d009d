import Feather from '@expo/vector-icons/Feather';
import { useNavigation, useRouter } from 'expo-router';
import { Pressable } from 'react-native';
import { hitArea } from './hit-area';
import { pressFade } from './press-fill';
import { useTheme } from './theme/use-theme';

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
  const { colors } = useTheme();
  return (
    <Pressable
      style={pressFade({ borderRadius: 4 })}
      {...hitArea(room)}
      onPress={onPress}
      accessibilityRole="button"
      accessibilityLabel="Назад"
    >
      <Feather name="arrow-left" size={22} color={colors.text} />
    </Pressable>
  );
}
