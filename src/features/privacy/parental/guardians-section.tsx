import { ownUserId } from '@/core/current-account';
import { getAvatarColor, getDisplayName } from '@/model/people';
import type { Guardian } from '@/model/types/parental';
import { Avatar } from '@/ui/avatar';
import { SettingsSection } from '@/ui/settings-page';
import { SettingsRow } from '@/ui/settings-row';
import { SmallButton } from './small-button';
import { TextRow } from './text-row';
import type { ChildPage } from './use-child';

/** Lists the guardians of the child. */
export function GuardiansSection({ page, onShare }: { page: ChildPage; onShare(): void }) {
  const { child } = page;
  const isBusy = page.busy.has('guardians');
  return (
    <SettingsSection
      accentLabel
      label="Родители"
      hint="Второй родитель увидит ребёнка у себя в «Родительском контроле», сможет менять настройки и одобрять запросы."
    >
      {child ? (
        child.guardians.map((guardian) => (
          <GuardianRow
            key={guardian.id}
            guardian={guardian}
            isUserOwner={child.myRole === 'OWNER'}
            isBusy={isBusy}
            onRemove={() => void page.dropGuardian(guardian.id)}
          />
        ))
      ) : (
        <TextRow />
      )}
      {child ? (
        <SettingsRow
          icon="share-2"
          iconBackground={null}
          title="Поделиться с другим родителем"
          disabled={isBusy}
          onPress={onShare}
        />
      ) : null}
    </SettingsSection>
  );
}

interface GuardianRowProps {
  guardian: Guardian;
  /** The user owns the child's account and can remove the other guardians. */
  isUserOwner: boolean;
  isBusy: boolean;
  onRemove(): void;
}

function GuardianRow({ guardian, isUserOwner, isBusy, onRemove }: GuardianRowProps) {
  const { id, role, avatarUrl } = guardian;
  const name = getDisplayName(guardian);
  const isCurrentUser = id === ownUserId();
  return (
    <SettingsRow
      leading={<Avatar size={36} name={name} color={getAvatarColor(id)} uri={avatarUrl} />}
      title={isCurrentUser ? `${name} (вы)` : name}
      subtitle={role === 'OWNER' ? 'Владелец' : 'Доступ открыт'}
      right={
        role === 'CO_GUARDIAN' && (isUserOwner || isCurrentUser) ? (
          <SmallButton
            danger
            label={isCurrentUser ? 'Выйти' : 'Убрать'}
            disabled={isBusy}
            onPress={onRemove}
          />
        ) : null
      }
    />
  );
}
