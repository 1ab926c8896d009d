import { useRouter } from 'expo-router';
import { ActivityIndicator, View } from 'react-native';
import { getAvatarColor, getDisplayName, personSubtitle } from '@/model/people';
import type { ParentalApproval } from '@/model/types/parental';
import { Avatar } from '@/ui/avatar';
import { SettingsSection } from '@/ui/settings-page';
import { SettingsRow } from '@/ui/settings-row';
import { makeStyles } from '@/ui/theme/make-styles';
import { SmallButton } from './small-button';
import { TextRow } from './text-row';
import type { ChildPage } from './use-child';

const DIRECTION_TEXTS = new Map<string, string>([
  ['INCOMING', 'хочет написать ребёнку'],
  ['OUTGOING', 'ребёнок хочет написать'],
  ['CONTACT_ADD', 'ребёнок хочет добавить в контакты'],
]);

interface Action {
  label: string;
  danger?: boolean;
  run(approval: ParentalApproval): void;
}

export function ApprovalSections({ page }: { page: ChildPage }) {
  const approve: Action = {
    label: 'Одобрить',
    run: (approval) => void page.decide(approval, /* approve */ true),
  };
  const decline: Action = {
    label: 'Отклонить',
    danger: true,
    run: (approval) => void page.decide(approval, /* approve */ false),
  };
  const revoke: Action = { label: 'Отозвать', danger: true, run: (approval) => void page.revoke(approval) };
  const renderRows = (status: ParentalApproval['status'], ...actions: Action[]) =>
    page.approvals
      ?.filter((approval) => approval.status === status)
      .map((approval) => (
        <ApprovalRow
          key={approval.id}
          approval={approval}
          isBusy={page.busy.has(approval.id)}
          actions={actions}
        />
      ));
  const pending = renderRows('PENDING', approve, decline);
  const approved = renderRows('APPROVED', revoke);
  const declined = renderRows('DECLINED', approve);
  return (
    <>
      <SettingsSection accentLabel label="Запросы">
        {pending?.length ? pending : <TextRow>{pending && 'Новых запросов нет'}</TextRow>}
      </SettingsSection>
      {approved?.length ? (
        <SettingsSection accentLabel label="Одобренные">
          {approved}
        </SettingsSection>
      ) : null}
      {declined?.length ? (
        <SettingsSection accentLabel label="Отклонённые">
          {declined}
        </SettingsSection>
      ) : null}
    </>
  );
}

interface ApprovalRowProps {
  approval: ParentalApproval;
  isBusy: boolean;
  actions: Action[];
}

function ApprovalRow({ approval, isBusy, actions }: ApprovalRowProps) {
  const styles = useStyles();
  const router = useRouter();
  const { user, direction } = approval;
  const name = getDisplayName(user);
  return (
    <View>
      <SettingsRow
        leading={<Avatar size={36} name={name} color={getAvatarColor(user.id)} uri={user.avatarUrl} />}
        title={name}
        subtitle={personSubtitle(user, DIRECTION_TEXTS.get(direction))}
        onPress={() => router.push({ pathname: '/profile/[userId]', params: { userId: user.id } })}
      />
      <View style={styles.actions}>
        {isBusy ? (
          <ActivityIndicator size="small" />
        ) : (
          actions.map(({ label, danger, run }) => (
            <SmallButton key={label} label={label} danger={danger} onPress={() => run(approval)} />
          ))
        )}
      </View>
    </View>
  );
}

const useStyles = makeStyles(() => ({
  actions: {
    flexDirection: 'row',
    gap: 8,
    minHeight: 44,
    alignItems: 'flex-start',
    paddingLeft: 64,
    paddingRight: 16,
  },
}));
