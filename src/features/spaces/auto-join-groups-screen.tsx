import Feather from '@expo/vector-icons/Feather';
import { useLocalSearchParams } from 'expo-router';
import { ActivityIndicator, Pressable, ScrollView, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { FieldError } from '@/features/auth/account-field';
import { getAvatarColor } from '@/model/people';
import { Avatar } from '@/ui/avatar';
import { DetailPopupFrame } from '@/ui/detail-popup-frame';
import { pressFill } from '@/ui/press-fill';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { WideButton } from '@/ui/wide-button';
import { type DefaultGroupOption, useDefaultGroups } from './administration/use-default-groups';

/** The groups into which every new member of a space comes by itself. */
export function AutoJoinGroupsScreen() {
  const styles = useStyles();
  const { colors } = useTheme();
  const { spaceId } = useLocalSearchParams<{ spaceId?: string }>();
  const choice = useDefaultGroups(spaceId);
  return (
    <DetailPopupFrame title="Группы по умолчанию">
      {choice.isLost ? (
        <Text style={styles.notice}>Не удалось загрузить группы</Text>
      ) : choice.options ? (
        <Choice {...choice} options={choice.options} />
      ) : (
        <ActivityIndicator style={styles.wheel} color={colors.accent} />
      )}
    </DetailPopupFrame>
  );
}

type ChoiceProps = ReturnType<typeof useDefaultGroups> & { options: DefaultGroupOption[] };

function Choice({ options, selectedIds, toggle, isSaving, save, error }: ChoiceProps) {
  const styles = useStyles();
  const { bottom } = useSafeAreaInsets();
  return (
    <>
      <ScrollView style={styles.list} contentContainerStyle={styles.column}>
        <Text style={styles.hint}>
          Новые участники пространства автоматически добавляются в отмеченные группы. Доступны открытые группы
          и закрытые группы, где вы админ.
        </Text>
        {options.length === 0 ? <Text style={styles.notice}>В этом пространстве пока нет групп</Text> : null}
        {options.map((group) => (
          <GroupOption
            key={group.id}
            group={group}
            isSelected={selectedIds.has(group.id)}
            onPress={() => toggle(group.id)}
          />
        ))}
      </ScrollView>
      <View style={[styles.footer, { paddingBottom: bottom + 12 }]}>
        {error ? <FieldError>{error}</FieldError> : null}
        <WideButton label="Сохранить" busy={isSaving} onPress={() => void save()} />
      </View>
    </>
  );
}

function aboutGroup({ eligibleForAutoJoin, isOpen }: DefaultGroupOption): string {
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
        <Text style={styles.about}>{aboutGroup(group)}</Text>
      </View>
      <View style={[styles.box, isSelected && styles.ticked]}>
        {isSelected ? <Feather name="check" size={15} color={colors.onAccent} /> : null}
      </View>
    </Pressable>
  );
}

const useStyles = makeStyles((colors) => ({
  list: { flex: 1 },
  column: { width: '100%', maxWidth: 640, alignSelf: 'center', paddingBottom: 16 },
  wheel: { marginTop: 40 },
  hint: { padding: 16, color: colors.textSecondary, fontSize: 14, lineHeight: 20 },
  notice: {
    paddingHorizontal: 32,
    paddingVertical: 40,
    color: colors.textSecondary,
    fontSize: 15,
    lineHeight: 21,
    textAlign: 'center',
  },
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
  footer: {
    width: '100%',
    maxWidth: 640,
    alignSelf: 'center',
    gap: 10,
    paddingHorizontal: 16,
    paddingTop: 10,
  },
}));
