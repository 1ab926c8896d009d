import { useRouter } from 'expo-router';
import { ActivityIndicator, Text, View } from 'react-native';
import { decideApproval, getParentalErrorMessage } from '@/api/parental-api';
import { AccountChangedError } from '@/core/current-account';
import { toast } from '@/store/toast';
import { makeStyles } from '@/ui/theme/make-styles';
import { type Decision, useDecisionsStore } from './decisions-store';
import { SmallButton } from './small-button';

interface ParentalApprovalActionsProps {
  /** Unvalidated payload of the notice. */
  payload: { requestId?: unknown; actorUserId?: unknown };
}

const asNonEmptyString = (value: unknown) => (typeof value === 'string' && value ? value : null);

/** Approves or declines the request that a notice is about. */
export function ParentalApprovalActions({ payload }: ParentalApprovalActionsProps) {
  const styles = useStyles();
  const router = useRouter();
  const requestId = asNonEmptyString(payload.requestId);
  const state = useDecisionsStore((decisions) => decisions[requestId ?? '']) ?? 'pending';
  const userId = asNonEmptyString(payload.actorUserId);
  if (!requestId) return null;

  const setState = (decision: Decision) => useDecisionsStore.setState({ [requestId]: decision });
  const decide = async (approve: boolean) => {
    setState('busy');
    try {
      await decideApproval(requestId, approve);
      setState(approve ? 'approved' : 'declined');
    } catch (reason) {
      if (reason instanceof AccountChangedError) return;
      setState('pending');
      toast(getParentalErrorMessage(reason, 'Не удалось сохранить решение'));
    }
  };
  return (
    <View style={styles.row}>
      {userId ? (
        <SmallButton
          label="Профиль"
          onPress={() => router.push({ pathname: '/profile/[userId]', params: { userId } })}
        />
      ) : null}
      {state === 'busy' ? <ActivityIndicator size="small" /> : null}
      {state === 'pending' ? (
        <>
          <SmallButton label="Одобрить" onPress={() => void decide(/* approve */ true)} />
          <SmallButton danger label="Отклонить" onPress={() => void decide(/* approve */ false)} />
        </>
      ) : null}
      {state === 'approved' ? <Text style={styles.decision}>Одобрено</Text> : null}
      {state === 'declined' ? <Text style={styles.decision}>Отклонено</Text> : null}
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  row: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 8, marginTop: 8 },
  decision: { color: colors.textSecondary, fontSize: 14 },
}));
