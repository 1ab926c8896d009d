import Feather from '@expo/vector-icons/Feather';
import type { ComponentProps } from 'react';
import { Pressable, Text, View } from 'react-native';
import { pluralizeFiles } from '@/model/contents/attachments';
import { hitArea } from '@/ui/hit-area';
import { keepFocusOnPress } from '@/ui/keep-focus';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { useChatState, useChatView } from '../contract';
import { openAttachments } from '../sends/attach-media';

/** The message that is being answered. */
export function ReplyBar() {
  const view = useChatView();
  const target = useChatState((state) => state.replyTarget);
  if (!target) return null;
  return (
    <Header
      icon="corner-up-left"
      title={target.quoted ? `Ответ на цитату ${target.label}` : target.label}
      text={target.preview}
      closeLabel="Не отвечать"
      onClose={() => view.store.setState({ replyTarget: null })}
    />
  );
}

export function EditBanner() {
  const view = useChatView();
  const added = useChatState(({ editTarget }) => editTarget?.staged.length ?? 0);
  return (
    <Header
      icon="edit-2"
      title="Редактирование"
      text={added > 0 ? `Добавлено: ${added} ${pluralizeFiles(added)}` : 'Нажмите, чтобы добавить медиа'}
      onPressText={() => openAttachments(view)}
      closeLabel="Отменить редактирование"
      onClose={() => view.store.setState({ editTarget: null, errorLine: null })}
    />
  );
}

interface HeaderProps {
  icon: ComponentProps<typeof Feather>['name'];
  title: string;
  text?: string;
  onPressText?(): void;
  closeLabel: string;
  onClose(): void;
}

function Header({ icon, title, text, onPressText, closeLabel, onClose }: HeaderProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <View style={styles.header}>
      <Feather name={icon} size={18} color={colors.accent} />
      <View style={styles.stripe} />
      <View style={styles.texts}>
        <Text style={styles.title} numberOfLines={1}>
          {title}
        </Text>
        {text ? (
          <Text
            style={styles.text}
            numberOfLines={1}
            accessibilityRole={onPressText && 'button'}
            onPress={onPressText}
          >
            {text}
          </Text>
        ) : null}
      </View>
      <Pressable
        {...keepFocusOnPress}
        {...hitArea(10)}
        accessibilityRole="button"
        accessibilityLabel={closeLabel}
        onPress={onClose}
      >
        <Feather name="x" size={18} color={colors.textSecondary} />
      </Pressable>
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  header: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 10,
    paddingHorizontal: 14,
    paddingTop: 8,
    paddingBottom: 2,
  },
  stripe: { alignSelf: 'stretch', width: 3, borderRadius: 2, backgroundColor: colors.accent },
  texts: { flex: 1, gap: 1 },
  title: { color: colors.accent, fontSize: 13, fontWeight: '600' },
  text: { color: colors.textSecondary, fontSize: 13 },
}));
