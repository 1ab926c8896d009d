import Feather from '@expo/vector-icons/Feather';
import type { ReactNode } from 'react';
import { Pressable, Text, TextInput, View } from 'react-native';
import type { MediaViewerActions } from '@/model/types/media';
import { MaterialCommunityIcons } from '@/ui/icon-sets';
import { ImageView } from '@/ui/image-view';
import { keepFocusOnPress } from '@/ui/keep-focus';
import { pressFade } from '@/ui/press-fill';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { RecordingDot } from '../recording/recording-dot';
import { VoiceRecordingTime } from '../recording/voice-recording-time';
import type { Reply } from './use-reply';

const INPUT_MIN_HEIGHT = 36;
const INPUT_MAX_HEIGHT = 116;
const FAINT_COLOR = 'rgba(255,255,255,0.65)';

interface ReplyPillProps {
  reply: Reply;
  actions: MediaViewerActions;
  thumbnailUri?: string;
}

/** Field for writing a reply. Quotes the message as soon as the user starts one. */
export function ReplyPill({ reply, actions, thumbnailUri }: ReplyPillProps) {
  const styles = useStyles();
  return (
    <View style={[styles.pill, reply.isComposing && styles.composing]}>
      {reply.isComposing ? <Quote senderName={actions.senderName} thumbnailUri={thumbnailUri} /> : null}
      {reply.isRecording ? (
        <RecordingRow voice={reply.voice} />
      ) : (
        <InputRow reply={reply} canRecord={actions.onReplyVoice !== undefined} />
      )}
    </View>
  );
}

function Quote({
  senderName,
  thumbnailUri,
}: Pick<MediaViewerActions, 'senderName'> & { thumbnailUri?: string }) {
  const styles = useStyles();
  return (
    <View style={styles.quote}>
      <View style={styles.stripe} />
      <View style={styles.quoted}>
        <Text style={styles.sender} numberOfLines={1}>
          {senderName || 'Сообщение'}
        </Text>
        <View style={styles.kind}>
          <Feather name="image" size={13} color={FAINT_COLOR} />
          <Text style={styles.kindText}>Фото</Text>
        </View>
      </View>
      {thumbnailUri ? (
        <View style={styles.thumbnail}>
          <ImageView uri={thumbnailUri} recyclingKey={thumbnailUri} />
        </View>
      ) : null}
    </View>
  );
}

function InputRow({ reply, canRecord }: { reply: Reply; canRecord: boolean }) {
  const styles = useStyles();
  const { field, text, isEmojiPanelOpen } = reply;
  const renderSendOrRecordButton = () => {
    if (text.trim()) {
      return (
        <PillButton label="Отправить ответ" onPress={reply.sendReply}>
          <Feather name="send" size={19} color="#FFFFFF" />
        </PillButton>
      );
    }
    if (!canRecord) return null;
    return (
      <PillButton label="Записать голосовой ответ" onPress={reply.startRecording}>
        <Feather name="mic" size={19} color="#FFFFFF" />
      </PillButton>
    );
  };
  return (
    <View style={styles.row}>
      <PillButton label={isEmojiPanelOpen ? 'Клавиатура' : 'Эмодзи'} onPress={reply.toggleEmojiPanel}>
        {isEmojiPanelOpen ? (
          <MaterialCommunityIcons name="keyboard-outline" size={22} color="#FFFFFF" />
        ) : (
          <Feather name="smile" size={20} color="#FFFFFF" />
        )}
      </PillButton>
      <TextInput
        ref={field.ref}
        onContentSizeChange={field.onContentSizeChange}
        style={[styles.field, field.style, styles.fieldHeight]}
        value={text}
        onChangeText={reply.setText}
        onFocus={() => reply.handleFocusChange(true)}
        onBlur={() => reply.handleFocusChange(false)}
        multiline
        placeholder="Сообщение"
        placeholderTextColor={FAINT_COLOR}
        keyboardAppearance="dark"
        accessibilityLabel="Ответ"
      />
      {renderSendOrRecordButton()}
    </View>
  );
}

function RecordingRow({ voice }: Pick<Reply, 'voice'>) {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <View style={styles.row}>
      <PillButton label="Удалить запись" onPress={voice.cancelRecording}>
        <Feather name="trash-2" size={19} color={colors.danger} />
      </PillButton>
      <View style={styles.recording}>
        <RecordingDot voice={voice} color="#FFFFFF" />
        <VoiceRecordingTime voice={voice} style={styles.time} />
      </View>
    </View>
  );
}

function PillButton({ label, onPress, children }: { label: string; onPress(): void; children: ReactNode }) {
  const styles = useStyles();
  return (
    <Pressable
      {...keepFocusOnPress}
      accessibilityRole="button"
      accessibilityLabel={label}
      style={pressFade(styles.button)}
      onPress={onPress}
    >
      {children}
    </Pressable>
  );
}

const useStyles = makeStyles((colors) => ({
  pill: {
    flex: 1,
    minWidth: 0,
    padding: 2,
    borderRadius: 20,
    backgroundColor: 'rgba(255,255,255,0.16)',
  },
  composing: { backgroundColor: 'rgba(32,32,36,0.96)' },
  quote: { flexDirection: 'row', alignItems: 'center', gap: 8, paddingHorizontal: 10, paddingTop: 8 },
  stripe: { alignSelf: 'stretch', width: 3, borderRadius: 2, backgroundColor: colors.accent },
  quoted: { flex: 1, minWidth: 0, gap: 2 },
  sender: { color: '#FFFFFF', fontSize: 13, fontWeight: '600' },
  kind: { flexDirection: 'row', alignItems: 'center', gap: 5 },
  kindText: { color: FAINT_COLOR, fontSize: 13 },
  thumbnail: { width: 40, height: 40, overflow: 'hidden', borderRadius: 8 },
  row: { flexDirection: 'row', alignItems: 'flex-end' },
  button: { width: 36, height: INPUT_MIN_HEIGHT, alignItems: 'center', justifyContent: 'center' },
  field: {
    flex: 1,
    minWidth: 0,
    paddingHorizontal: 4,
    paddingVertical: 8,
    color: '#FFFFFF',
    fontSize: 15,
    lineHeight: 20,
    outlineWidth: 0,
  },
  fieldHeight: { minHeight: INPUT_MIN_HEIGHT, maxHeight: INPUT_MAX_HEIGHT },
  recording: { flexDirection: 'row', alignItems: 'center', gap: 8, height: INPUT_MIN_HEIGHT },
  time: { color: '#FFFFFF', fontSize: 15, fontVariant: ['tabular-nums'] },
}));
