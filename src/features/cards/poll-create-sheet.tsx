import Feather from '@expo/vector-icons/Feather';
import { type ReactNode, useState } from 'react';
import { Pressable, ScrollView, StyleSheet, Text, View } from 'react-native';
import { GestureHandlerRootView } from 'react-native-gesture-handler';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import type { StagedAttachment } from '@/features/media/picking/staged-files';
import { POLL_MAX_OPTIONS, POLL_MIN_OPTIONS, type Poll } from '@/model/contents/poll';
import { Card, CardDivider, CardTextInput } from '@/ui/cards';
import { useCloseOnLeave } from '@/ui/cover';
import { hitArea } from '@/ui/hit-area';
import { IconButton } from '@/ui/icon-button';
import { KeyboardAvoidingArea } from '@/ui/keyboard-avoiding-area';
import { ModalWindow } from '@/ui/modal-window';
import { pressFade, pressFill } from '@/ui/press-fill';
import { SettingsRow } from '@/ui/settings-row';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { Toggle } from '@/ui/toggle';
import { useUnsavedGuard } from '@/ui/unsaved-guard';
import { PollAnswerRow } from './poll-answer-row';
import {
  answersLeftText,
  buildPoll,
  moveAnswer,
  newAnswer,
  newPollDraft,
  type PollAnswer,
  type PollDraft,
} from './poll-draft';

const MAX_QUESTION_LENGTH = 255;

interface PollCreateSheetProps {
  onClose(): void;
  /** `images` are in the order of the options that have one. */
  onCreate(poll: Poll, images: StagedAttachment[]): void;
}

/** Full-window editor for a new poll. */
export function PollCreateSheet({ onClose, onCreate }: PollCreateSheetProps) {
  const styles = useStyles();
  const { bottom } = useSafeAreaInsets();
  const [draft, setDraft] = useState(newPollDraft);
  const change = (changes: Partial<PollDraft>) => setDraft((previous) => ({ ...previous, ...changes }));
  const builtPoll = buildPoll(draft);
  const hasContent =
    Boolean(draft.question.trim() || draft.description.trim()) ||
    draft.answers.some(({ text, image }) => text.trim() || image);
  const confirmLeave = useUnsavedGuard(hasContent);
  const close = () => confirmLeave(onClose);
  useCloseOnLeave(!hasContent, onClose); // a notification opens its chat below this window
  return (
    <ModalWindow label={null} opaque animationType="slide" onRequestClose={close}>
      <GestureHandlerRootView style={styles.page}>
        <KeyboardAvoidingArea style={styles.page}>
          <Header
            onClose={close}
            onCreate={builtPoll && (() => onCreate(builtPoll.poll, builtPoll.images))}
          />
          <ScrollView
            keyboardShouldPersistTaps="handled"
            contentContainerStyle={[styles.column, { paddingBottom: bottom + 24 }]}
          >
            <Section title="Вопрос">
              <CardTextInput
                multiline
                minLines={1}
                maxLength={MAX_QUESTION_LENGTH}
                placeholder="Текст вопроса"
                value={draft.question}
                onChangeText={(question) => change({ question })}
              />
              <CardDivider />
              <CardTextInput
                multiline
                minLines={1}
                maxLength={MAX_QUESTION_LENGTH}
                placeholder="Описание (необязательно)"
                value={draft.description}
                onChangeText={(description) => change({ description })}
              />
            </Section>
            <Answers
              answers={draft.answers}
              onChange={(update) =>
                setDraft((previous) => ({ ...previous, answers: update(previous.answers) }))
              }
            />
            <Section title="Настройки">
              <SettingsRow
                title="Анонимный опрос"
                subtitle="Не видно, кто как проголосовал: без аватарок и списка голосов"
                right={
                  <Toggle
                    accessibilityLabel="Анонимный опрос"
                    value={draft.isAnonymous}
                    onValueChange={(isAnonymous) => change({ isAnonymous })}
                  />
                }
              />
              <CardDivider />
              <SettingsRow
                title="Несколько ответов"
                subtitle="Можно выбрать больше одного варианта"
                right={
                  <Toggle
                    accessibilityLabel="Несколько ответов"
                    value={draft.multiple}
                    onValueChange={(multiple) => change({ multiple })}
                  />
                }
              />
            </Section>
          </ScrollView>
        </KeyboardAvoidingArea>
      </GestureHandlerRootView>
    </ModalWindow>
  );
}

function Header({ onClose, onCreate }: { onClose(): void; onCreate: (() => void) | null }) {
  const styles = useStyles();
  const { top } = useSafeAreaInsets();
  return (
    <View style={[styles.header, { paddingTop: top }]}>
      <IconButton icon="x" size={22} hitSlop={12} onPress={onClose} label="Закрыть" />
      <Text style={styles.title} accessibilityRole="header">
        Новый опрос
      </Text>
      <Pressable
        {...hitArea(12)}
        style={onCreate ? pressFade(null) : styles.disabled}
        disabled={!onCreate}
        onPress={onCreate ?? undefined}
        accessibilityRole="button"
      >
        <Text style={styles.create}>Создать</Text>
      </Pressable>
    </View>
  );
}

function Section({ title, hint, children }: { title: string; hint?: string; children: ReactNode }) {
  const styles = useStyles();
  return (
    <View style={styles.section}>
      <Text style={styles.sectionTitle} accessibilityRole="header">
        {title}
      </Text>
      <Card>{children}</Card>
      {hint ? <Text style={styles.hint}>{hint}</Text> : null}
    </View>
  );
}

interface AnswersProps {
  answers: PollAnswer[];
  onChange(update: (answers: PollAnswer[]) => PollAnswer[]): void;
}

function Answers({ answers, onChange }: AnswersProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const [addedId, setAddedId] = useState<number>();
  const add = () => {
    const answer = newAnswer();
    setAddedId(answer.id);
    onChange((previous) => [...previous, answer]);
  };
  return (
    <Section title="Варианты ответа" hint={answersLeftText(answers)}>
      {answers.map((answer, index) => (
        <PollAnswerRow
          key={answer.id}
          answer={answer}
          index={index}
          count={answers.length}
          isNew={answer.id === addedId}
          onMove={(from, to) => onChange((previous) => moveAnswer(previous, from, to))}
          onChange={(changes) =>
            onChange((previous) =>
              previous.map((other) => (other.id === answer.id ? { ...other, ...changes } : other)),
            )
          }
          onRemove={
            answers.length > POLL_MIN_OPTIONS
              ? () => onChange((previous) => previous.filter(({ id }) => id !== answer.id))
              : undefined
          }
        />
      ))}
      {answers.length < POLL_MAX_OPTIONS ? (
        <Pressable style={pressFill(styles.add, colors.fillSubtle)} onPress={add} accessibilityRole="button">
          <Feather name="plus" size={18} color={colors.accent} />
          <Text style={styles.addText}>Добавить ответ…</Text>
        </Pressable>
      ) : null}
    </Section>
  );
}

const useStyles = makeStyles((colors) => ({
  page: { flex: 1, backgroundColor: colors.background },
  header: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 16,
    paddingHorizontal: 16,
    borderBottomWidth: StyleSheet.hairlineWidth,
    borderBottomColor: colors.border,
    backgroundColor: colors.surface,
  },
  title: { flex: 1, color: colors.text, fontSize: 17, lineHeight: 56, fontWeight: '600' },
  create: { color: colors.accent, fontSize: 16, fontWeight: '600' },
  disabled: { opacity: 0.4 },
  column: { alignSelf: 'center', width: '100%', maxWidth: 640, padding: 16, gap: 20 },
  section: { gap: 8 },
  sectionTitle: {
    paddingHorizontal: 4,
    color: colors.textSecondary,
    fontSize: 12,
    fontWeight: '600',
    textTransform: 'uppercase',
  },
  hint: { paddingHorizontal: 4, color: colors.textSecondary, fontSize: 13, lineHeight: 18 },
  add: { height: 52, flexDirection: 'row', alignItems: 'center', gap: 14, paddingHorizontal: 14 },
  addText: { color: colors.accent, fontSize: 16 },
}));
