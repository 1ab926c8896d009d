import { useRouter } from 'expo-router';
import { Text, View } from 'react-native';
import { getAvatarColor, getDisplayName, personSubtitle } from '@/model/people';
import type { ParentalChild, ParentalStatus } from '@/model/types/parental';
import { Avatar } from '@/ui/avatar';
import { LoadError } from '@/ui/loading-placeholder';
import { SettingsPage, SettingsSection } from '@/ui/settings-page';
import { SettingsRow } from '@/ui/settings-row';
import { createSettingsRoute } from '@/ui/wide-layout';
import { useParentalStyles } from './parental-styles';
import { TextRow } from './text-row';
import { useFamily } from './use-family';

/** Shows children their parents, and all other users their children. */
export function ParentalPage() {
  const { value: family, loadError } = useFamily();
  return (
    <SettingsPage title="Родительский контроль">
      <LoadError {...loadError} />
      {family?.status?.isChild ? (
        <OwnAccountSection status={family.status} />
      ) : (
        <>
          <ChildrenSection items={family?.children} />
          <AddChildSection linkExistingEnabled={family?.linkExistingEnabled === true} />
        </>
      )}
    </SettingsPage>
  );
}

export const ParentalScreen = createSettingsRoute('parental', ParentalPage);

function OwnAccountSection({ status }: { status: ParentalStatus }) {
  return (
    <SettingsSection
      accentLabel
      label="Мой аккаунт"
      hint="Писать и звонить без одобрения родителя можно родителям и взаимным контактам. Если вы напишете кому-то ещё, родителю придёт запрос."
    >
      <SettingsRow
        icon="shield"
        iconBackground={null}
        title="Аккаунт под родительским контролем"
        subtitle={status.guardians.map(getDisplayName).join(', ')}
      />
    </SettingsSection>
  );
}

function ChildrenSection({ items }: { items: ParentalChild[] | undefined }) {
  if (items?.length) {
    return (
      <SettingsSection accentLabel label="Дети">
        {items.map((child) => (
          <ChildRow key={child.user.id} child={child} />
        ))}
      </SettingsSection>
    );
  }
  return (
    <SettingsSection accentLabel label="Дети">
      <TextRow>{items ? 'Детей пока нет' : undefined}</TextRow>
    </SettingsSection>
  );
}

function ChildRow({ child: { user, myRole, pendingCount } }: { child: ParentalChild }) {
  const styles = useParentalStyles();
  const router = useRouter();
  const name = getDisplayName(user);
  return (
    <SettingsRow
      chevron
      leading={<Avatar size={40} name={name} color={getAvatarColor(user.id)} uri={user.avatarUrl} />}
      title={name}
      subtitle={personSubtitle(user, myRole === 'CO_GUARDIAN' ? 'доступ от другого родителя' : null)}
      right={
        pendingCount > 0 ? (
          <View style={styles.badge}>
            <Text style={styles.badgeText}>{pendingCount}</Text>
          </View>
        ) : null
      }
      onPress={() => router.push({ pathname: '/profile/parental-child', params: { childId: user.id } })}
    />
  );
}

function AddChildSection({ linkExistingEnabled }: { linkExistingEnabled: boolean }) {
  const router = useRouter();
  return (
    <SettingsSection hint="Вы регистрируете аккаунт ребёнка: подтверждаете его почту и телефон, пароль придёт ребёнку на почту. Дальше вы решаете, с кем ребёнок переписывается, в каких пространствах бывает, и одобряете новые знакомства.">
      <SettingsRow
        icon="user-plus"
        iconBackground={null}
        title="Добавить ребёнка"
        onPress={() => router.push('/profile/parental-add')}
      />
      {linkExistingEnabled ? (
        <SettingsRow
          icon="link"
          iconBackground={null}
          title="Привязать существующий аккаунт"
          onPress={() => router.push({ pathname: '/profile/parental-add', params: { mode: 'link' } })}
        />
      ) : null}
    </SettingsSection>
  );
}
