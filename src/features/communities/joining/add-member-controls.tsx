import { ActivityIndicator, Text, View } from 'react-native';
import { getDisplayName } from '@/model/people';
import { ConfirmDialog } from '@/ui/confirm-dialog';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import type { useAddMembers } from './use-add-members';

type Adding = ReturnType<typeof useAddMembers>;

/** Offers to send the invite link to a person who does not allow being added. `where`: "в группы". */
export function InviteLinkDialog({ adding, where }: { adding: Adding; where: string }) {
  const { restrictedUser, isSending, closeInviteDialog, sendLink } = adding;
  if (!restrictedUser) return null;
  return (
    <ConfirmDialog
      title={`${getDisplayName(restrictedUser)} запретил(а) добавлять себя ${where}`}
      message="Отправьте ссылку на вступление — человек присоединится сам, как только перейдёт по ней."
      cancelLabel="Отменить"
      confirmLabel={isSending ? 'Отправка…' : 'Отправить'}
      onCancel={closeInviteDialog}
      onConfirm={() => void sendLink()}
    />
  );
}

/** Only a label: the whole row is the button. */
export function InviteLabel({ busy }: { busy: boolean }) {
  const styles = useStyles();
  const { colors } = useTheme();
  if (busy) return <ActivityIndicator size="small" color={colors.accent} />;
  return (
    <View style={styles.invite}>
      <Text style={styles.text}>Пригласить</Text>
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  invite: {
    minHeight: 32,
    justifyContent: 'center',
    paddingHorizontal: 12,
    borderRadius: 16,
    backgroundColor: colors.fillSubtle,
  },
  text: { color: colors.accent, fontSize: 13, fontWeight: '600' },
}));
