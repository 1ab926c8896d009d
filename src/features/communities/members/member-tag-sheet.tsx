import { useState } from 'react';
import { Text, TextInput, View } from 'react-native';
import { getConversationErrorMessage } from '@/api/conversation-errors';
import { formatContactLabel, getAvatarColor, getDisplayName, resolveAvatarUri } from '@/model/people';
import { Avatar } from '@/ui/avatar';
import { Button } from '@/ui/button';
import { ErrorLine } from '@/ui/error-line';
import { IconButton } from '@/ui/icon-button';
import { ModalCard } from '@/ui/modal-card';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { ChatWallpaper } from '@/ui/theme/wallpaper';
import { useRequest } from '@/ui/use-request';
import type { Member } from './community';
import { MemberTagChip } from './member-tag-chip';
import { MEMBER_TAG_MAX, resolveMemberTag } from './member-tags';

interface MemberTagSheetProps<M extends Member> {
  member: M;
  /** Null removes the tag. */
  onSave(userId: string, tag: string | null): Promise<M>;
  /** The caller displays the updated member and closes the sheet. */
  onDone(member: M): void;
  onCancel(): void;
}

/** Edits a member's tag. Render it only while it is open. */
export function MemberTagSheet<M extends Member>(props: MemberTagSheetProps<M>) {
  const { member, onSave, onDone, onCancel } = props;
  const styles = useStyles();
  const { colors, scheme } = useTheme();
  const [text, setText] = useState(member.tag ?? '');
  const { isBusy: isSaving, error, run } = useRequest();
  const label = formatContactLabel(member.user);
  const tag = text.trim() || null;

  const save = () =>
    run(
      async () => onDone(await onSave(member.userId, tag)),
      (reason) => getConversationErrorMessage(reason, 'setTag'),
    );
  return (
    <ModalCard onRequestClose={onCancel} onPressOutside={onCancel} style={styles.card}>
      <View style={styles.header}>
        <Text style={styles.title} accessibilityRole="header">
          Тег участника
        </Text>
        <IconButton icon="x" color={colors.textSecondary} hitSlop={10} label="Закрыть" onPress={onCancel} />
      </View>
      <Preview member={{ ...member, tag }} label={label} />
      <View style={styles.field}>
        <TextInput
          style={styles.input}
          value={text}
          onChangeText={setText}
          onSubmitEditing={() => void save()}
          maxLength={MEMBER_TAG_MAX}
          editable={!isSaving}
          keyboardAppearance={scheme}
          selectionColor={colors.accent}
          accessibilityLabel="Тег участника"
        />
        {text ? (
          <IconButton
            icon="trash-2"
            size={18}
            color={colors.danger}
            hitSlop={10}
            label="Удалить тег"
            onPress={isSaving ? undefined : () => setText('')}
          />
        ) : null}
      </View>
      <Text style={styles.hint}>
        Вы можете указать тег, который будет отображаться рядом с именем {label}.
      </Text>
      <ErrorLine text={error} style={styles.error} />
      <Button
        label={member.tag ? 'Изменить тег' : 'Назначить тег'}
        busy={isSaving}
        onPress={() => void save()}
      />
    </ModalCard>
  );
}

/** Shows the tag as others will see it in the chat. */
function Preview({ member, label }: { member: Member; label: string }) {
  const styles = useStyles();
  const { user } = member;
  const chip = resolveMemberTag(member);
  return (
    <View style={styles.preview} aria-hidden>
      <ChatWallpaper />
      <Avatar
        name={getDisplayName(user)}
        size={36}
        color={getAvatarColor(user.id)}
        uri={resolveAvatarUri(user)}
      />
      <View style={styles.bubble}>
        <View style={styles.nameLine}>
          <Text style={styles.name} numberOfLines={1}>
            {label}
          </Text>
          {chip ? <MemberTagChip tag={chip} /> : null}
        </View>
        <View style={styles.line} />
        <View style={[styles.line, styles.shortLine]} />
        <Text style={styles.time}>12:11</Text>
      </View>
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  card: { gap: 14 },
  header: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between' },
  title: { color: colors.text, fontSize: 18, lineHeight: 24, fontWeight: '700' },
  preview: {
    flexDirection: 'row',
    alignItems: 'flex-end',
    gap: 8,
    padding: 12,
    overflow: 'hidden',
    borderRadius: 14,
    backgroundColor: colors.chatBackground,
  },
  bubble: {
    flex: 1,
    minWidth: 0,
    gap: 6,
    padding: 10,
    borderRadius: 14,
    backgroundColor: colors.bubbleOther,
  },
  nameLine: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between', gap: 10 },
  name: { flexShrink: 1, color: colors.accent, fontSize: 13, lineHeight: 18, fontWeight: '600' },
  line: { height: 8, borderRadius: 4, backgroundColor: colors.fillSubtle },
  shortLine: { width: '60%' },
  time: { alignSelf: 'flex-end', color: colors.textSecondary, fontSize: 11, lineHeight: 14 },
  field: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 10,
    minHeight: 46,
    paddingHorizontal: 14,
    borderWidth: 1,
    borderColor: colors.border,
    borderRadius: 12,
  },
  input: { flex: 1, minWidth: 0, paddingVertical: 10, color: colors.text, fontSize: 16, outlineWidth: 0 },
  hint: { color: colors.textSecondary, fontSize: 13, lineHeight: 18 },
  error: { fontSize: 13, lineHeight: 18 },
}));
