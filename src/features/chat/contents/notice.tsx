import { Text, View } from 'react-native';
import { ParentalApprovalActions } from '@/features/privacy/parental/parental-approval-actions';
import { INVITATION_HEIGHT, SpaceJoinRequestCard } from '@/features/spaces/joining/space-join-request-card';
import { getSystemNoticeText } from '@/model/notices';
import { resolveAvatarUri } from '@/model/people';
import { formatClockTime } from '@/model/times';
import type { SystemNoticePayload } from '@/model/types/messages';
import type { MessageRow } from '@/model/types/timeline';
import { useAuthStore } from '@/store/auth-store';
import { useContactsStore } from '@/store/contacts-store';
import { Avatar } from '@/ui/avatar';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { isInvitation } from '../actions/open-menu';
import { useBubbleMaxWidth } from '../bubble/bubble-width';
import type { ContentProps, MessageRenderer } from '../bubble/message-renderer';
import { RowFrame } from '../bubble/row-frame';
import { LinkCard, ProfileCard } from '../link-cards/link-card';
import { MessageText } from '../text/message-text';
import { getMessageTextProps } from '../text/selected-text';
import { NoticePill } from './notice-pill';
import { useTextContext } from './use-text-context';

/** Notices that the server adds to a chat: who joined, who left, what was changed. */
export const noticeRenderer: MessageRenderer = {
  Body: SystemNotice,
  height: (row) => (isInvitation(row) ? INVITATION_HEIGHT : 44),
  isWholeRow: true,
};

function SystemNotice({ row }: ContentProps) {
  const styles = useStyles();
  const payload = row.systemNoticePayload ?? { type: row.systemNoticeType ?? '' };
  if (row.systemNoticePayload && isInvitation(row)) {
    return (
      <View style={styles.invitation}>
        <SpaceJoinRequestCard payload={payload} />
      </View>
    );
  }
  return payload.type === 'AUTO_DELETE_CHANGED' ? (
    <NoticePill text={getSystemNoticeText(payload)} />
  ) : (
    <NoticeBubble row={row} payload={payload} />
  );
}

function NoticeBubble({ row, payload }: { row: MessageRow; payload: SystemNoticePayload }) {
  const styles = useStyles();
  const { colors } = useTheme();
  const maxWidth = useBubbleMaxWidth(/* hasAvatar */ true);
  const context = useTextContext();
  const text = row.renderText || getSystemNoticeText(payload);
  const author = payload.type === 'SPACE_ANNOUNCEMENT' ? payload.authorDisplayName : null;
  return (
    <RowFrame row={row} ownSide={false} avatar={<NoticeAvatar payload={payload} />}>
      <View style={[styles.column, { maxWidth }]}>
        {author ? (
          <Text style={styles.author} numberOfLines={1}>
            {author}
          </Text>
        ) : null}
        <View style={styles.bubble}>
          <View {...getMessageTextProps(row)}>
            <MessageText
              text={text}
              style={{ color: colors.bubbleOtherText, fontSize: 16, lineHeight: 21 }}
              context={context}
            />
          </View>
          {payload.type === 'BOT_ACCESS_GRANTED' && payload.botUsername ? (
            <ProfileCard username={payload.botUsername} ownSide={false} writeLabel="ПЕРЕЙТИ" />
          ) : (
            <LinkCard text={text} ownSide={false} onlyProfiles />
          )}
          {payload.type === 'PARENTAL_APPROVAL_REQUEST' ? (
            <ParentalApprovalActions payload={payload} />
          ) : null}
          <Text style={styles.time}>{formatClockTime(row.createdAt)}</Text>
        </View>
      </View>
    </RowFrame>
  );
}

/** An announcement shows its author, every other notice a bell. */
function NoticeAvatar({ payload }: { payload: SystemNoticePayload }) {
  const { colors } = useTheme();
  const actorId = payload.type === 'SPACE_ANNOUNCEMENT' ? payload.actorUserId : null;
  const ownUser = useAuthStore(({ user }) => (actorId && user?.id === actorId ? user : null));
  const contact = useContactsStore(({ contacts }) =>
    actorId ? contacts.find(({ id }) => id === actorId) : undefined,
  );
  if (payload.type !== 'SPACE_ANNOUNCEMENT') {
    return <Avatar size={50} name="Уведомления" icon="bell" color={colors.notificationIcon} />;
  }
  const photo = ownUser ? ownUser.avatarUrl : contact && resolveAvatarUri(contact, contact.customPhotoUri);
  return (
    <Avatar
      size={50}
      name={payload.authorDisplayName ?? 'Уведомления'}
      color={colors.notificationIcon}
      uri={photo ?? payload.authorAvatarUrl}
    />
  );
}

const useStyles = makeStyles((colors) => ({
  invitation: { marginHorizontal: 12, marginVertical: 4 },
  column: { flexShrink: 1, alignItems: 'flex-start' },
  author: { marginBottom: 3, marginLeft: 4, color: colors.accent, fontSize: 12, fontWeight: '600' },
  bubble: {
    maxWidth: '100%',
    paddingHorizontal: 12,
    paddingVertical: 8,
    borderRadius: 16,
    borderBottomLeftRadius: 4,
    backgroundColor: colors.bubbleOther,
  },
  time: { alignSelf: 'flex-end', marginTop: 4, color: colors.textSecondary, fontSize: 10 },
}));
