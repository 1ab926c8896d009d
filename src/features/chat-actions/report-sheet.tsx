import Feather from '@expo/vector-icons/Feather';
import { useState } from 'react';
import { ActivityIndicator, Pressable, ScrollView, Text, TextInput, View } from 'react-native';
import { REPORT_REASONS, type ReportReason, sendReport } from '@/api/blocks-api';
import { AccountChangedError } from '@/core/current-account';
import {
  closeReportSheet,
  type ReportRequest,
  type ReportSubject,
  useReportStore,
} from '@/features/people/report-store';
import { appAlert } from '@/store/alert-store';
import { toast } from '@/store/toast';
import { useAutoGrowInput } from '@/ui/auto-grow-input';
import { Button } from '@/ui/button';
import { ModalCard } from '@/ui/modal-card';
import { pressFill } from '@/ui/press-fill';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { askToLeave } from '@/ui/unsaved-guard';
import { applyReportConsequence } from './report-consequence';

const MIN_LENGTH = 5;
const MAX_LENGTH = 1000;

const TITLES: Record<ReportSubject, string> = {
  user: 'Что не так с этим пользователем?',
  group: 'Что не так с этой группой?',
  channel: 'Что не так с этим каналом?',
  message: 'Что не так с этим сообщением?',
  bot: 'Что не так с этим ботом?',
};

export function ReportSheet({ request }: { request: ReportRequest }) {
  const styles = useStyles();
  const [reason, setReason] = useState<ReportReason | null>(null);
  const [text, setText] = useState('');
  const [sending, setSending] = useState(false);

  const send = async () => {
    if (!reason || sending || text.trim().length < MIN_LENGTH) return;
    setSending(true);
    try {
      await sendReport(request.target, reason, text);
      if (useReportStore.getState().request?.id === request.id) closeReportSheet();
      toast(await applyReportConsequence(request));
    } catch (error) {
      if (error instanceof AccountChangedError) return;
      setSending(false);
      appAlert('Не удалось отправить жалобу', 'Проверьте соединение и попробуйте снова.');
    }
  };

  const close = () => (text.trim() && !sending ? askToLeave(closeReportSheet) : closeReportSheet());
  const goBack = () => (reason ? setReason(null) : close());
  return (
    <ModalCard style={styles.card} onRequestClose={goBack} onPressOutside={close}>
      {reason ? (
        <Description
          reason={reason}
          text={text}
          sending={sending}
          onChangeText={setText}
          onBack={goBack}
          onSend={() => void send()}
        />
      ) : (
        <Reasons subject={request.subject} onChoose={setReason} />
      )}
    </ModalCard>
  );
}

function Reasons({ subject, onChoose }: { subject: ReportSubject; onChoose(reason: ReportReason): void }) {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <>
      <Text style={styles.title} accessibilityRole="header">
        {TITLES[subject]}
      </Text>
      <ScrollView>
        {REPORT_REASONS.map(({ reason, label }) => (
          <Pressable
            key={reason}
            style={pressFill(styles.reason, colors.fillSubtle)}
            onPress={() => onChoose(reason)}
            accessibilityRole="button"
          >
            <Text style={styles.reasonText}>{label}</Text>
            <Feather name="chevron-right" size={18} color={colors.textSecondary} />
          </Pressable>
        ))}
      </ScrollView>
      <View style={styles.actions}>
        <Button variant="quiet" small label="Закрыть" onPress={closeReportSheet} />
      </View>
    </>
  );
}

interface DescriptionProps {
  reason: ReportReason;
  text: string;
  sending: boolean;
  onChangeText(text: string): void;
  onBack(): void;
  onSend(): void;
}

function Description({ reason, text, sending, onChangeText, onBack, onSend }: DescriptionProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const grow = useAutoGrowInput(text, 3, 7);
  return (
    <>
      <Text style={styles.title} accessibilityRole="header">
        {REPORT_REASONS.find((candidate) => candidate.reason === reason)?.label}
      </Text>
      <Text style={styles.hint}>
        Жалоба уйдёт модераторам. Опишите, что именно не так, — без этого её не отправить.
      </Text>
      <View style={styles.box}>
        <TextInput
          ref={grow.ref}
          onContentSizeChange={grow.onContentSizeChange}
          autoFocus
          multiline
          style={[styles.input, grow.style]}
          value={text}
          onChangeText={onChangeText}
          editable={!sending}
          maxLength={MAX_LENGTH}
          placeholder="Что случилось?"
          placeholderTextColor={colors.textSecondary}
          accessibilityLabel="Что случилось?"
        />
      </View>
      <View style={styles.actions}>
        <Button variant="quiet" small label="Назад" onPress={sending ? undefined : onBack} />
        {sending ? (
          <ActivityIndicator style={styles.spinner} color={colors.danger} />
        ) : (
          <Button
            variant="danger"
            small
            label="Пожаловаться"
            disabled={text.trim().length < MIN_LENGTH}
            onPress={onSend}
          />
        )}
      </View>
    </>
  );
}

const useStyles = makeStyles((colors) => ({
  card: { maxWidth: 340, maxHeight: '85%', paddingHorizontal: 0 },
  title: {
    paddingHorizontal: 20,
    paddingBottom: 8,
    color: colors.text,
    fontSize: 17,
    lineHeight: 23,
    fontWeight: '700',
  },
  reason: { flexDirection: 'row', alignItems: 'center', paddingHorizontal: 20, paddingVertical: 12 },
  reasonText: { flex: 1, color: colors.text, fontSize: 15, lineHeight: 20 },
  hint: { paddingHorizontal: 20, color: colors.textSecondary, fontSize: 14, lineHeight: 20 },
  box: {
    minHeight: 80,
    maxHeight: 160,
    marginHorizontal: 20,
    marginTop: 12,
    paddingHorizontal: 12,
    paddingVertical: 6,
    borderRadius: 12,
    borderWidth: 1,
    borderColor: colors.border,
  },
  input: {
    flexShrink: 1,
    margin: 0,
    padding: 0,
    color: colors.text,
    fontSize: 15,
    lineHeight: 22,
    outlineWidth: 0, // the caret shows the focus
  },
  actions: {
    flexDirection: 'row',
    justifyContent: 'flex-end',
    gap: 4,
    paddingTop: 10,
    paddingHorizontal: 12,
  },
  spinner: { width: 120 },
}));
