import { useRouter } from 'expo-router';
import { type ComponentRef, useRef, useState } from 'react';
import { ScrollView, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { buildSpaceInviteLinkUrl, getSpaceInviteLink, resetSpaceInviteLink } from '@/api/space-invites-api';
import { getSpaceAvatarFull } from '@/api/spaces-api';
import { InviteLinkBlock, type InviteLinks } from '@/features/communities/joining/invite-link-block';
import { useMemberCountLine } from '@/features/communities/members/use-member-count-line';
import { ActionButton } from '@/features/people/profile-action-row';
import { ProfileHero } from '@/features/people/profile-hero';
import { isSpaceManager } from '@/model/spaces';
import { useGoBackIfFocused } from '@/ui/back-button';
import { Card } from '@/ui/cards';
import { ErrorLine } from '@/ui/error-line';
import { measureBelow, type ViewRef } from '@/ui/measure-below';
import { SettingsRow, type SettingsRowProps } from '@/ui/settings-row';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { useLeaveOrDeleteSpace } from '../visibility/use-leave-or-delete-space';
import { type OpenSpaceMenu, SpaceMenus } from './space-menus';
import type { SpacePage } from './space-pages-store';
import type { SpaceActions } from './use-space-actions';
import { useSpaceGroupCounts } from './use-space-group-counts';

const LINKS: InviteLinks = {
  get: getSpaceInviteLink,
  reset: resetSpaceInviteLink,
  buildUrl: buildSpaceInviteLinkUrl,
};

interface SpaceOverviewProps {
  page: SpacePage;
  actions: SpaceActions;
  /** Frame in which the menus are positioned. */
  frame: ViewRef;
  onShowQr(link: string): void;
}

export function SpaceOverview({ page, actions, frame, onShowQr }: SpaceOverviewProps) {
  const { space, name, description, members } = page;
  const styles = useStyles();
  const { colors } = useTheme();
  const { bottom } = useSafeAreaInsets();
  const router = useRouter();
  const moreButton = useRef<ComponentRef<typeof View>>(null);
  const [menu, setMenu] = useState<OpenSpaceMenu | null>(null);
  const leaveOrDelete = useLeaveOrDeleteSpace({
    showError: actions.setError,
    onLeftOrDeleted: useGoBackIfFocused(),
  });
  const subtitle = useMemberCountLine(members);
  const params = { spaceId: space.id };
  const leave = () => leaveOrDelete.confirmLeave({ ...space, name });
  return (
    <>
      <ScrollView contentContainerStyle={[styles.content, { paddingBottom: bottom + 16 }]}>
        <ProfileHero
          name={name}
          color={space.isLegacy ? colors.accent : colors.notificationIcon}
          avatarUri={space.avatarRef}
          avatarSize={72}
          nameSize={18}
          subtitle={subtitle}
          description={description}
          bleedHorizontal={16}
          bleedTop={20}
          loadFullAvatar={(avatar) => getSpaceAvatarFull(space.id, avatar)}
        />
        {space.isLegacy ? null : (
          <View style={styles.actions}>
            <ActionButton
              icon="users"
              label="Группы"
              onPress={() => router.push({ pathname: '/space/groups', params })}
            />
            <ActionButton
              icon={space.muted ? 'bell-off' : 'bell'}
              label="Звук"
              onPress={() => setMenu({ kind: 'notifications' })}
            />
            <ActionButton
              icon="log-out"
              label="Выход"
              destructive
              disabled={leaveOrDelete.leavingId !== null}
              onPress={leave}
            />
            <View ref={moreButton} collapsable={false}>
              <ActionButton
                icon="more-horizontal"
                label="Ещё"
                onPress={() =>
                  measureBelow(moreButton, frame, (topOffset) => setMenu({ kind: 'more', topOffset }))
                }
              />
            </View>
          </View>
        )}
        <ErrorLine text={actions.error} style={styles.error} />
        {isSpaceManager(space) ? (
          <Card>
            <InviteLinkBlock key={space.id} links={LINKS} id={space.id} onShowQr={onShowQr} />
          </Card>
        ) : null}
        <SpaceRows page={page} />
      </ScrollView>
      {menu ? (
        <SpaceMenus space={space} actions={actions} menu={menu} setMenu={setMenu} onLeave={leave} />
      ) : null}
    </>
  );
}

function SpaceRows({ page: { space, members } }: { page: SpacePage }) {
  const router = useRouter();
  const { groups, channels } = useSpaceGroupCounts(space.id);
  const bots = members.filter(({ user }) => user.isBot).length;
  const open = (pathname: '/space/details' | '/space/groups', extraParams: object = {}) =>
    router.push({ pathname, params: { spaceId: space.id, ...extraParams } });
  const rows: (SettingsRowProps | false)[] = [
    {
      icon: 'user',
      title: 'Пользователи',
      count: members.length - bots,
      onPress: () => open('/space/details', { view: 'users' }),
    },
    !space.isLegacy && {
      icon: 'users',
      title: 'Группы',
      count: groups,
      onPress: () => open('/space/groups'),
    },
    !space.isLegacy && {
      icon: 'radio',
      title: 'Каналы',
      count: channels,
      onPress: () => open('/space/groups', { kind: 'channels' }),
    },
    (bots > 0 || isSpaceManager(space)) && {
      icon: 'cpu',
      title: 'Боты',
      count: bots,
      onPress: () => open('/space/details', { view: 'bots' }),
    },
  ];
  return (
    <Card divided>
      {rows
        .filter((row) => row !== false)
        .map((row) => (
          <SettingsRow key={row.title} {...row} chevron />
        ))}
    </Card>
  );
}

const useStyles = makeStyles(() => ({
  content: { gap: 14, paddingHorizontal: 16, paddingTop: 20 },
  actions: { flexDirection: 'row', justifyContent: 'center', gap: 14 },
  error: { textAlign: 'center' },
}));
