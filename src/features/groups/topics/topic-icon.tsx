import Feather from '@expo/vector-icons/Feather';
import { Text, View } from 'react-native';
import { firstGraphemes } from '@/model/graphemes';
import { getAvatarColor } from '@/model/people';
import type { ChatThread } from '@/model/types/groups';
import { useTheme } from '@/ui/theme/use-theme';

interface TopicIconProps {
  /** Without a topic, shows the icon of the general thread. */
  topic?: Pick<ChatThread, 'id' | 'title' | 'iconEmoji'> | null;
  size?: number;
  /** Colour of the general thread's icon. */
  color?: string;
}

/** Icon of a topic. Its colour depends on the id, so renaming does not change it. */
export function TopicIcon({ topic, size = 20, color }: TopicIconProps) {
  const { colors } = useTheme();
  if (!topic) return <Feather name="hash" size={size} color={color ?? colors.textSecondary} />;
  if (!topic.iconEmoji) {
    const letter = firstGraphemes(topic.title.trim()) || '?';
    const backgroundColor = getAvatarColor(topic.id);
    return (
      <View style={{ width: size, height: size, borderRadius: size / 2, backgroundColor }} aria-hidden>
        {/* Larger than avatar initials, because these circles are small. */}
        <Text
          allowFontScaling={false}
          style={{
            color: '#FFFFFF',
            fontSize: size * 0.6,
            lineHeight: size,
            fontWeight: '700',
            textAlign: 'center',
          }}
        >
          {letter.toUpperCase()}
        </Text>
      </View>
    );
  }
  return (
    <Text
      allowFontScaling={false}
      style={{ width: size, height: size, fontSize: size * 0.82, lineHeight: size, textAlign: 'center' }}
    >
      {topic.iconEmoji}
    </Text>
  );
}
