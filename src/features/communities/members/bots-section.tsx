import { Text, View } from 'react-native';
import { useOpenProfile } from '@/features/people/use-open-profile';
import type { MemberRole } from '@/model/types/chats';
import type { UserSummary } from '@/model/types/people';
import { useBotInfos } from '@/store/bot-store';
import { Button } from '@/ui/button';
import { IconButton } from '@/ui/icon-button';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { UserListItem } from '@/ui/user-row';

interface BotsSectionProps {
  bots: { userId: string; user: UserSummary; role: MemberRole }[];
  canManage: boolean;
  /** Shown instead of the list when there are no bots. */
  hint: string;
  onAdd(): void;
  onRemove(userId: string): void;
  /** Opens the rights of a bot. */
  onManage?(userId: string): void;
  /** Shown below a bot that is an admin. */
  adminLabel?: string;
  /** Marks bots that read all group messages. */
  showGroupReading?: boolean;
}

/** The bots of a group or a space. */
export function BotsSection(props: BotsSectionProps) {
  const { bots, canManage, hint, onAdd, onRemove, onManage } = props;
  const { adminLabel = 'Администратор пространства', showGroupReading = false } = props;
  const styles = useStyles();
  const { colors } = useTheme();
  const openProfile = useOpenProfile();
  const infos = useBotInfos(showGroupReading ? bots.map(({ userId }) => userId) : []);
  const botsReadingMessages = infos
    .filter((info) => info.readsAllGroupMessages)
    .map((info) => info.messengerUserId);
  if (bots.length === 0 && !canManage) return null;
  return (
    <View style={styles.section}>
      <View style={styles.header}>
        <Text style={styles.title} accessibilityRole="header">
          {`Боты (${bots.length})`}
        </Text>
        {canManage ? <Button variant="link" small label="+ Добавить" onPress={onAdd} /> : null}
      </View>
      {bots.length === 0 ? <Text style={styles.hint}>{hint}</Text> : null}
      {bots.map(({ userId, user, role }) => (
        <View key={userId} style={styles.bot}>
          <View style={styles.person}>
            <UserListItem
              user={user}
              showHandle
              subtitle={role === 'ADMIN' ? adminLabel : null}
              onPress={() => openProfile(userId)}
            />
            {botsReadingMessages.includes(userId) ? (
              <Text style={styles.reader}>Видит все сообщения группы</Text>
            ) : null}
          </View>
          {canManage && onManage ? (
            <IconButton
              icon="sliders"
              size={18}
              color={colors.textSecondary}
              hitSlop={6}
              style={styles.button}
              label="Права бота"
              onPress={() => onManage(userId)}
            />
          ) : null}
          {canManage ? (
            <IconButton
              icon="x"
              size={18}
              color={colors.danger}
              hitSlop={6}
              style={styles.button}
              label="Убрать бота"
              onPress={() => onRemove(userId)}
            />
          ) : null}
        </View>
      ))}
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  section: { paddingVertical: 8 },
  header: {
    flexDirection: 'row',
    justifyContent: 'space-between',
    alignItems: 'center',
    paddingHorizontal: 16,
    paddingVertical: 6,
  },
  title: { color: colors.textSecondary, fontSize: 13, fontWeight: '600', textTransform: 'uppercase' },
  hint: {
    paddingHorizontal: 16,
    paddingVertical: 6,
    color: colors.textSecondary,
    fontSize: 14,
    lineHeight: 20,
  },
  bot: { flexDirection: 'row', alignItems: 'center', paddingRight: 12 },
  person: { flex: 1, minWidth: 0 },
  reader: { marginTop: -4, paddingLeft: 72, paddingBottom: 8, color: colors.textSecondary, fontSize: 13 },
  button: { padding: 8 },
}));
