import Feather from '@expo/vector-icons/Feather';
import { useLocalSearchParams } from 'expo-router';
import { useState } from 'react';
import { Pressable, ScrollView, Text, View } from 'react-native';
import { getConversationErrorMessage } from '@/api/conversation-errors';
import { createGroupConversation } from '@/api/conversations-api';
import { FormScreen } from '@/features/communities/forms/form-screen';
import { useAvatarChoice } from '@/features/communities/forms/use-avatar-choice';
import { useDebouncedUserSearch } from '@/features/people/use-debounced-user-search';
import { resolveContactName } from '@/model/people';
import { hasAlnumEdges, TITLE_RULE } from '@/model/profile-rules';
import type { UserSummary } from '@/model/types/people';
import { useContactsStore } from '@/store/contacts-store';
import { showInList, useConversationListStore } from '@/store/conversation-list-store';
import { toast } from '@/store/toast';
import { Avatar } from '@/ui/avatar';
import { useReplaceScreen } from '@/ui/back-button';
import { Card, CardTextInput } from '@/ui/cards';
import { ErrorLine } from '@/ui/error-line';
import { ListNotice } from '@/ui/list-notice';
import { SEARCHABLE_LIST_PROPS } from '@/ui/list-search-field';
import { pressFade } from '@/ui/press-fill';
import { SettingsRow } from '@/ui/settings-row';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { Toggle } from '@/ui/toggle';
import { useUnsavedScreenGuard } from '@/ui/unsaved-guard';
import { UserListItem } from '@/ui/user-row';
import { SpaceChoice, useSpaceChoice } from './forms/space-choice';
import { formatNotAddedText } from './joining/use-add-group-members';

function useNewGroup() {
  const replaceScreen = useReplaceScreen();
  const { spaceId } = useLocalSearchParams<{ spaceId?: string }>();
  const [title, setTitle] = useState('');
  const [members, setMembers] = useState<UserSummary[]>([]);
  const [isOpen, setOpen] = useState(false);
  const [isCreating, setCreating] = useState(false);
  const [error, setError] = useState<string | null>(null);
  const space = useSpaceChoice(spaceId);
  const { avatar, pickAvatar } = useAvatarChoice(null, setError);
  const canCreate = hasAlnumEdges(title) && !isCreating;
  useUnsavedScreenGuard(members.length > 0 && !isCreating);

  const create = async () => {
    if (!canCreate) return;
    setCreating(true);
    setError(null);
    try {
      const memberIds = members.map((member) => member.id);
      const group = await createGroupConversation({
        title: title.trim(),
        avatarRef: avatar,
        memberIds,
        spaceId: space.nonGlobalId,
        isOpen,
      });
      await showInList(group);
      void useConversationListStore.getState().syncFromServer();
      replaceScreen({ pathname: '/chats/[chatId]', params: { chatId: group.id } });
      const refusedCount = memberIds.filter(
        (id) => !group.members?.some(({ userId }) => userId === id),
      ).length;
      if (group.members && refusedCount > 0) toast(formatNotAddedText(refusedCount, Boolean(group.spaceId)));
    } catch (reason) {
      setError(getConversationErrorMessage(reason, 'createGroup'));
      setCreating(false);
    }
  };
  return {
    title,
    setTitle,
    members,
    setMembers,
    isOpen,
    setOpen,
    space,
    avatar,
    pickAvatar,
    isCreating,
    canCreate,
    create,
    error,
  };
}

export function NewGroupScreen() {
  const styles = useStyles();
  const { colors } = useTheme();
  const form = useNewGroup();
  const hasInvalidTitle = form.title.trim() !== '' && !hasAlnumEdges(form.title);
  return (
    <FormScreen
      title="Новая группа"
      error={form.error}
      button={{
        label: 'Создать группу',
        disabled: !form.canCreate,
        busy: form.isCreating,
        onPress: () => void form.create(),
      }}
    >
      <View>
        <View style={styles.titleRow}>
          <Pressable
            style={pressFade(null)}
            disabled={form.isCreating}
            accessibilityRole="button"
            accessibilityLabel="Выбрать фото"
            onPress={() => void form.pickAvatar()}
          >
            <Avatar size={52} name={form.title.trim() || 'Группа'} uri={form.avatar} />
            <View style={styles.camera}>
              <Feather name="camera" size={11} color={colors.onAccent} />
            </View>
          </Pressable>
          <View style={styles.title}>
            <Card invalid={hasInvalidTitle}>
              <CardTextInput placeholder="Название группы" value={form.title} onChangeText={form.setTitle} />
            </Card>
          </View>
        </View>
        <ErrorLine isBelowField text={hasInvalidTitle && TITLE_RULE} />
      </View>
      <SpaceChoice {...form.space} />
      <Card>
        <SettingsRow
          title="Открытая группа"
          subtitle="Находится в поиске по пространству — можно вступить без приглашения"
          right={
            <Toggle accessibilityLabel="Открытая группа" value={form.isOpen} onValueChange={form.setOpen} />
          }
        />
      </Card>
      <MemberChoice members={form.members} onChange={form.setMembers} />
    </FormScreen>
  );
}

interface MemberChoiceProps {
  members: UserSummary[];
  onChange(members: UserSummary[]): void;
}

function MemberChoice({ members, onChange }: MemberChoiceProps) {
  const styles = useStyles();
  const contacts = useContactsStore((state) => state.contactsById);
  const [query, setQuery] = useState('');
  const search = useDebouncedUserSearch(query);
  const candidates = search.results.filter(({ id }) => !members.some((member) => member.id === id));
  const add = (user: UserSummary) => {
    onChange([...members, user]);
    setQuery('');
  };
  return (
    <View style={styles.members}>
      <Card>
        <CardTextInput
          placeholder="Найти участников по email или username"
          value={query}
          onChangeText={setQuery}
          autoCapitalize="none"
        />
      </Card>
      {members.length > 0 ? (
        <View style={styles.chips}>
          {members.map((member) => (
            <Pressable
              key={member.id}
              style={pressFade(styles.chip)}
              accessibilityRole="button"
              onPress={() => onChange(members.filter(({ id }) => id !== member.id))}
            >
              <Text style={styles.chipText} numberOfLines={1}>
                {`${resolveContactName(member, contacts[member.id]?.displayAlias)} ✕`}
              </Text>
            </Pressable>
          ))}
        </View>
      ) : null}
      {query.trim() === '' ? null : candidates.length === 0 ? (
        <ListNotice status={search.status} style={styles.note}>
          Никого не нашли по этому запросу
        </ListNotice>
      ) : (
        <ScrollView style={styles.results} nestedScrollEnabled {...SEARCHABLE_LIST_PROPS}>
          {candidates.map((user) => (
            <UserListItem
              key={user.id}
              user={user}
              contactAlias={contacts[user.id]?.displayAlias}
              onPress={() => add(user)}
            />
          ))}
        </ScrollView>
      )}
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  titleRow: { flexDirection: 'row', alignItems: 'center', gap: 14 },
  title: { flex: 1, minWidth: 0 },
  camera: {
    position: 'absolute',
    right: -3,
    bottom: -3,
    width: 22,
    height: 22,
    alignItems: 'center',
    justifyContent: 'center',
    borderWidth: 2,
    borderColor: colors.background,
    borderRadius: 11,
    backgroundColor: colors.accent,
  },
  members: { gap: 12 },
  chips: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  chip: {
    maxWidth: '100%',
    paddingHorizontal: 12,
    paddingVertical: 7,
    borderRadius: 16,
    backgroundColor: colors.fillSubtle,
  },
  chipText: { color: colors.text, fontSize: 14, lineHeight: 18 },
  note: { paddingVertical: 0 },
  results: { maxHeight: 260 },
}));
