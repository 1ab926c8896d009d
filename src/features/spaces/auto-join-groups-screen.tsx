import Feather from '@expo/vector-icons/Feather';
import { useLocalSearchParams } from 'expo-router';
import { Pressable, Text, View } from 'react-native';
import { FormScreen } from '@/features/communities/forms/form-screen';
import { getAvatarColor } from '@/model/people';
import { Avatar } from '@/ui/avatar';
import { Card } from '@/ui/cards';
import { ListNotice } from '@/ui/list-notice';
import { LoadingPlaceholder } from '@/ui/loading-placeholder';
import { pressFill } from '@/ui/press-fill';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { type DefaultGroupOption, useDefaultGroups } from './administration/use-default-groups';

/** Selects the groups that every new member of a space joins automatically. */
export function AutoJoinGroupsScreen() {
  const styles = useStyles();
  const { spaceId } = useLocalSearchParams<{ spaceId?: string }>();
  const { options, loadError, isSelected, toggle, isSaving, save, error } = useDefaultGroups(spaceId);
  return (
    <FormScreen
      title="Группы по умолчанию"
      error={error}
      button={options ? { label: 'Сохранить', busy: isSaving, onPress: () => void save() } : undefined}
    >
      {options ? (
        <>
          <Text style={styles.hint}>
            Новые участники пространства автоматически добавляются в отмеченные группы. Доступны открытые
            группы и закрытые группы, где вы админ.
          </Text>
          {options.length === 0 ? (
            <ListNotice>В этом пространстве пока нет групп</ListNotice>
          ) : (
            <Card>
              {options.map((group) => (
                <GroupOption
                  key={group.id}
                  group={group}
                  isSelected={isSelected(group)}
                  onPress={() => toggle(group)}
                />
              ))}
            </Card>
          )}
        </>
      ) : (
        <LoadingPlaceholder {...loadError} style={styles.waiting} />
      )}
    </FormScreen>
  );
}

function getGroupSubtitle({ eligibleForAutoJoin, isOpen }: DefaultGroupOption): string {
  if (!eligibleForAutoJoin) return 'Закрытая группа — недоступно';
  return isOpen ? 'Открытая группа' : 'Закрытая группа — вы админ';
}

interface GroupOptionProps {
  group: DefaultGroupOption;
  isSelected: boolean;
  onPress(): void;
}

function GroupOption({ group, isSelected, onPress }: GroupOptionProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const { id, displayTitle, avatarRef, eligibleForAutoJoin } = group;
  return (
    <Pressable
      style={pressFill([styles.row, !eligibleForAutoJoin && styles.dimmed], colors.fillSubtle)}
      disabled={!eligibleForAutoJoin}
      accessibilityRole="checkbox"
      aria-checked={isSelected}
      accessibilityLabel={displayTitle}
      onPress={onPress}
    >
      <Avatar name={displayTitle} size={42} color={getAvatarColor(id)} uri={avatarRef} />
      <View style={styles.texts}>
        <Text style={styles.title} numberOfLines={1}>
          {displayTitle}
        </Text>
        <Text style={styles.about}>{getGroupSubtitle(group)}</Text>
      </View>
      <View style={[styles.box, isSelected && styles.ticked]}>
        {isSelected ? <Feather name="check" size={15} color={colors.onAccent} /> : null}
      </View>
    </Pressable>
  );
}

const useStyles = makeStyles((colors) => ({
  waiting: { marginTop: 40 },
  hint: { color: colors.textSecondary, fontSize: 14, lineHeight: 20 },
  row: { flexDirection: 'row', alignItems: 'center', gap: 12, paddingHorizontal: 16, paddingVertical: 10 },
  dimmed: { opacity: 0.5 },
  texts: { flex: 1, minWidth: 0, gap: 2 },
  title: { color: colors.text, fontSize: 16, lineHeight: 21, fontWeight: '500' },
  about: { color: colors.textSecondary, fontSize: 13, lineHeight: 18 },
  box: {
    width: 22,
    height: 22,
    alignItems: 'center',
    justifyContent: 'center',
    borderWidth: 2,
    borderColor: colors.border,
    borderRadius: 6,
  },
  ticked: { borderColor: colors.accent, backgroundColor: colors.accent },
}));
