import { Text, View } from 'react-native';
import { acceptSpaceJoinRequest, declineSpaceJoinRequest } from '@/api/space-invites-api';
import { getJoinErrorMessage } from '@/features/communities/joining/join-error-message';
import { isSpaceLimitReachedError } from '@/features/communities/joining/space-limits';
import { formatDateTime } from '@/model/times';
import type { SystemNoticePayload } from '@/model/types/messages';
import type { SpaceJoinRequest } from '@/model/types/spaces';
import { ApiError } from '@/session/api-client';
import { Avatar } from '@/ui/avatar';
import { Button } from '@/ui/button';
import { ErrorLine } from '@/ui/error-line';
import { LoadingPlaceholder } from '@/ui/loading-placeholder';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { usePageQuery } from '@/ui/use-page-query';
import { useRequest } from '@/ui/use-request';
import { useInvitationsStore } from './invitations-store';
import { loadJoinedSpace } from './invited-space';

const OUTCOMES: Partial<Record<SpaceJoinRequest['status'], string>> = {
  ACCEPTED: 'Вы приняли приглашение',
  DECLINED: 'Вы отклонили приглашение',
  EXPIRED: 'Срок приглашения истёк',
  REVOKED: 'Приглашение отменено',
};

/** Estimated height of a card with its buttons. */
export const INVITATION_HEIGHT = 192;

interface SpaceJoinRequestCardProps {
  payload: Pick<SystemNoticePayload, 'requestId' | 'inviterUsername'>;
}

/** Invitation to a space, which the user accepts or declines on the card. */
export function SpaceJoinRequestCard({ payload }: SpaceJoinRequestCardProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const { requestId, inviterUsername } = payload;
  const { invitation, loadError, reload } = useInvitation(requestId);
  // The space was deleted, or is hidden here.
  if (invitation === null) {
    return (
      <View style={styles.card}>
        <Text style={styles.outcome}>Приглашение больше не действует</Text>
      </View>
    );
  }
  if (!invitation) {
    return (
      <View style={[styles.card, styles.waiting]}>
        <LoadingPlaceholder {...loadError} />
      </View>
    );
  }
  const { request, spaceName } = invitation;
  const outcome = OUTCOMES[request.status];
  return (
    <View style={styles.card}>
      <View style={styles.head}>
        <Avatar size={40} name={spaceName} color={colors.notificationIcon} uri={request.spaceAvatarRef} />
        <View style={styles.titles}>
          <Text style={styles.caption}>Приглашение в пространство</Text>
          <Text style={styles.name} numberOfLines={2}>
            {spaceName}
          </Text>
        </View>
      </View>
      {inviterUsername ? (
        <Text style={styles.text}>
          <Text style={styles.inviter}>{inviterUsername}</Text> приглашает вас присоединиться.
        </Text>
      ) : null}
      {outcome ? (
        <Text style={styles.outcome}>{outcome}</Text>
      ) : (
        <InvitationButtons request={request} reload={reload} />
      )}
    </View>
  );
}

function useInvitation(requestId: string | undefined) {
  const invitation = useInvitationsStore(({ byId }) => (requestId ? byId[requestId] : undefined));
  const { loadError, reload } = usePageQuery(
    requestId,
    () => useInvitationsStore.getState().load(requestId!),
    'Не удалось загрузить приглашение',
  );
  return { invitation, loadError, reload };
}

function InvitationButtons({ request, reload }: { request: SpaceJoinRequest; reload(): Promise<void> }) {
  const styles = useStyles();
  const { isBusy, error, run } = useRequest();

  const respond = (send: typeof acceptSpaceJoinRequest, status: 'ACCEPTED' | 'DECLINED') =>
    run(
      async () => {
        try {
          await send(request.id);
        } catch (reason) {
          // It may have been withdrawn, or answered on another device: the reloaded card shows that.
          if (reason instanceof ApiError && !isSpaceLimitReachedError(reason)) await reload();
          throw reason;
        }
        useInvitationsStore.getState().setStatus(request.id, status);
        if (status === 'ACCEPTED') loadJoinedSpace();
      },
      (reason) => {
        const action = status === 'ACCEPTED' ? 'подтвердить' : 'отклонить';
        return getJoinErrorMessage(reason, `Не удалось ${action} — проверьте соединение`);
      },
    );

  return (
    <>
      <Text style={styles.until}>Действительно до {formatDateTime(request.expiresAt)}.</Text>
      <ErrorLine text={error} style={styles.error} />
      <View style={styles.buttons}>
        <Button
          label="Отказаться"
          variant="quiet"
          disabled={isBusy}
          style={styles.button}
          onPress={() => void respond(declineSpaceJoinRequest, 'DECLINED')}
        />
        <Button
          label="Подтвердить"
          busy={isBusy}
          style={styles.button}
          onPress={() => void respond(acceptSpaceJoinRequest, 'ACCEPTED')}
        />
      </View>
    </>
  );
}

const useStyles = makeStyles((colors) => ({
  card: {
    alignSelf: 'center',
    width: '100%',
    maxWidth: 380,
    gap: 8,
    padding: 14,
    borderRadius: 16,
    backgroundColor: colors.bubbleOther,
  },
  waiting: { minHeight: INVITATION_HEIGHT, alignItems: 'center', justifyContent: 'center' },
  head: { flexDirection: 'row', alignItems: 'center', gap: 10 },
  titles: { flex: 1, minWidth: 0 },
  caption: {
    color: colors.textSecondary,
    fontSize: 11,
    lineHeight: 15,
    fontWeight: '600',
    letterSpacing: 0.4,
    textTransform: 'uppercase',
  },
  name: { color: colors.bubbleOtherText, fontSize: 16, lineHeight: 21, fontWeight: '700' },
  text: { color: colors.bubbleOtherText, fontSize: 14, lineHeight: 19 },
  inviter: { fontWeight: '700' },
  outcome: { color: colors.textSecondary, fontSize: 14, lineHeight: 19, fontStyle: 'italic' },
  until: { color: colors.textSecondary, fontSize: 13, lineHeight: 18 },
  error: { fontSize: 13, lineHeight: 18 },
  buttons: { flexDirection: 'row', gap: 8, marginTop: 4 },
  button: { flex: 1, minHeight: 40, borderRadius: 12 },
}));
