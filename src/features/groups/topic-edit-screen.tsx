import { useIsFocused, useLocalSearchParams } from 'expo-router';
import { type ReactNode, useEffect, useEffectEvent, useState } from 'react';
import { ActivityIndicator, Pressable, Text, TextInput, View } from 'react-native';
import { createGroupTopic, updateGroupTopic } from '@/api/group-topics-api';
import { FormScreen } from '@/features/communities/forms/form-screen';
import { REACTION_EMOJIS } from '@/features/emoji/reactions/reaction-emojis';
import { useGroupTopicsStore } from '@/store/group-topics-store';
import { useGoBack } from '@/ui/back-button';
import { Card } from '@/ui/cards';
import { ErrorLine } from '@/ui/error-line';
import { hitArea } from '@/ui/hit-area';
import { pressFade } from '@/ui/press-fill';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { TopicIcon } from './topics/topic-icon';

const TOPIC_TITLE_MAX = 64;

function useTopicForm() {
  const { chatId, topicId } = useLocalSearchParams<{ chatId: string; topicId?: string }>();
  const topics = useGroupTopicsStore(({ byChat }) => byChat[chatId]);
  const topic = topics?.find(({ id }) => id === topicId);
  /** Only the edited fields: the topic's name may be decrypted after this form opens. */
  const [edits, setEdits] = useState<{ text?: string; iconEmoji?: string | null }>({});
  const { text = topic?.title ?? '', iconEmoji = topic?.iconEmoji ?? null } = edits;
  const [state, setState] = useState<'idle' | 'saving' | 'failed'>('idle');
  const [isSaved, setSaved] = useState(false);
  const title = text.trim();
  const isRenamed = edits.text !== undefined && title !== topic?.title;
  const hasNewIcon = edits.iconEmoji !== undefined && iconEmoji !== (topic?.iconEmoji ?? null);
  const isMissing = Boolean(topicId) && !topic;
  const canSave = title !== '' && !isMissing && (!topic || isRenamed || hasNewIcon);

  // After a reload no other screen has loaded the topics.
  useEffect(() => {
    if (isMissing) void useGroupTopicsStore.getState().load(chatId);
  }, [isMissing, chatId]);

  const goBack = useEffectEvent(useGoBack());
  // Waits while another screen is open on top: going back would close that screen instead.
  const isFocused = useIsFocused();
  useEffect(() => {
    if (isSaved && isFocused) goBack();
  }, [isSaved, isFocused]);

  const save = async () => {
    if (!canSave || state === 'saving') return;
    setState('saving');
    const { upsert, select } = useGroupTopicsStore.getState();
    try {
      if (topic) {
        const changes = { ...(isRenamed && { title }), ...(hasNewIcon && { iconEmoji }) };
        upsert(chatId, await updateGroupTopic(chatId, topic.id, changes));
      } else {
        const created = await createGroupTopic(chatId, title, iconEmoji);
        upsert(chatId, created);
        select(chatId, created.id);
      }
      setSaved(true);
    } catch {
      setState('failed');
    }
  };
  return {
    isNew: !topicId,
    isDeleted: isMissing && topics !== undefined,
    topic,
    text,
    title,
    iconEmoji,
    setText: (typed: string) => setEdits((previous) => ({ ...previous, text: typed })),
    setIconEmoji: (emoji: string | null) => setEdits((previous) => ({ ...previous, iconEmoji: emoji })),
    state,
    canSave,
    save,
  };
}

/** Creates a topic of a group, or changes the name and icon of one. */
export function TopicEditScreen() {
  const styles = useStyles();
  const { colors, scheme } = useTheme();
  const form = useTopicForm();
  const { isNew, topic, title, iconEmoji, state, canSave } = form;
  const preview = { id: topic?.id ?? 'new', title: title || '?', iconEmoji };
  const heading = isNew ? 'Новая тема' : 'Изменить тему';
  const save = () => void form.save();
  return (
    <FormScreen
      title={heading}
      pageTitle={heading}
      headerRight={
        state === 'saving' ? (
          <ActivityIndicator size="small" color={colors.accent} />
        ) : (
          <Pressable
            {...hitArea(10)}
            style={pressFade(canSave ? null : styles.dimmed)}
            disabled={!canSave}
            accessibilityRole="button"
            onPress={save}
          >
            <Text style={styles.save}>{isNew ? 'Создать' : 'Сохранить'}</Text>
          </Pressable>
        )
      }
    >
      <Card>
        <Text style={styles.heading}>Придумайте название и выберите значок темы</Text>
        <View style={styles.titleRow}>
          <TopicIcon topic={preview} size={30} />
          <TextInput
            style={styles.title}
            value={form.text}
            onChangeText={form.setText}
            placeholder="Что Вы хотите обсудить?"
            placeholderTextColor={colors.textSecondary}
            accessibilityLabel="Название темы"
            maxLength={TOPIC_TITLE_MAX}
            autoFocus={isNew}
            keyboardAppearance={scheme}
            selectionColor={colors.accent}
            returnKeyType="done"
            onSubmitEditing={save}
          />
        </View>
      </Card>
      <Card>
        <Text style={styles.heading}>Выберите значок темы</Text>
        <View style={styles.grid}>
          <IconCell selected={iconEmoji === null} label="Буква" onPress={() => form.setIconEmoji(null)}>
            <TopicIcon topic={{ ...preview, iconEmoji: null }} size={28} />
          </IconCell>
          {REACTION_EMOJIS.map((emoji) => (
            <IconCell
              key={emoji}
              selected={iconEmoji === emoji}
              label={emoji}
              onPress={() => form.setIconEmoji(emoji)}
            >
              <Text style={styles.emoji} allowFontScaling={false}>
                {emoji}
              </Text>
            </IconCell>
          ))}
        </View>
      </Card>
      {form.isDeleted ? <ErrorLine isBelowField text="Этой темы больше нет" /> : null}
      {state === 'failed' ? (
        <ErrorLine isBelowField text={isNew ? 'Не удалось создать тему' : 'Не удалось сохранить тему'} />
      ) : null}
    </FormScreen>
  );
}

interface IconCellProps {
  selected: boolean;
  label: string;
  onPress(): void;
  children: ReactNode;
}

function IconCell({ selected, label, onPress, children }: IconCellProps) {
  const styles = useStyles();
  return (
    <Pressable
      style={pressFade([styles.cell, selected && styles.selectedCell])}
      accessibilityRole="radio"
      accessibilityLabel={label}
      aria-checked={selected}
      onPress={onPress}
    >
      {children}
    </Pressable>
  );
}

const useStyles = makeStyles((colors) => ({
  save: { color: colors.accent, fontSize: 16, fontWeight: '600' },
  dimmed: { opacity: 0.4 },
  heading: {
    paddingHorizontal: 16,
    paddingTop: 14,
    color: colors.accent,
    fontSize: 14,
    lineHeight: 19,
    fontWeight: '600',
  },
  titleRow: { flexDirection: 'row', alignItems: 'center', gap: 14, padding: 16 },
  title: { flex: 1, minWidth: 0, paddingVertical: 6, color: colors.text, fontSize: 16, outlineWidth: 0 },
  grid: { flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'center', padding: 10 },
  cell: { width: 44, height: 44, alignItems: 'center', justifyContent: 'center', borderRadius: 12 },
  selectedCell: { backgroundColor: colors.fillSubtle },
  emoji: { fontSize: 28, lineHeight: 34 },
}));
