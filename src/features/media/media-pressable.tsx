import { Pressable, type PressableProps } from 'react-native';

type MediaPressableProps = Omit<PressableProps, 'accessibilityLabel'> & {
  /** Read aloud. */
  label: string;
};

/** The box of a picture or video. Without a press of its own it leaves that to the message. */
export function MediaPressable({ label, onPress, ...props }: MediaPressableProps) {
  return (
    <Pressable
      accessibilityRole={onPress ? 'button' : 'image'}
      accessibilityLabel={label}
      disabled={!onPress}
      onPress={onPress}
      {...props}
    />
  );
}
