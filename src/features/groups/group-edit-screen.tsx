import { useLocalSearchParams, useRouter } from 'expo-router';
import { ActivityIndicator, View } from 'react-native';
import { EditFormScreen } from '@/features/communities/forms/edit-form-screen';
import { Card } from '@/ui/cards';
import { SettingsRow } from '@/ui/settings-row';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { Toggle } from '@/ui/toggle';
import { type GroupSwitch, useGroupForm } from './forms/use-group-form';

/** Edits the name, avatar and description of a group or channel. Its switches take effect immediately. */
export function GroupEditScreen() {
  const { chatId } = useLocalSearchParams<{ chatId: string }>();
  const { form, switches } = useGroupForm(chatId);
  const kind = form.subject?.isChannel ? 'канала' : 'группы';
  return (
    <EditFormScreen
      form={form}
      namePlaceholder={`Название ${kind}`}
      descriptionPlaceholder={`Описание ${kind} (необязательно)`}
    >
      {switches.map((setting) => (
        <SwitchCard key={setting.label} setting={setting} />
      ))}
    </EditFormScreen>
  );
}

function SwitchCard({ setting }: { setting: GroupSwitch }) {
  const styles = useStyles();
  const router = useRouter();
  const { colors } = useTheme();
  const { label, hint, value, isBusy, change, href } = setting;
  return (
    <Card>
      <View style={styles.row}>
        <View style={styles.texts}>
          <SettingsRow title={label} subtitle={hint} onPress={href && (() => router.push(href))} />
        </View>
        {/* Outside the row: otherwise a tap on it would also count as a tap on the row. */}
        {isBusy ? (
          <ActivityIndicator size="small" color={colors.accent} />
        ) : (
          <Toggle accessibilityLabel={label} value={value} onValueChange={(isOn) => void change(isOn)} />
        )}
      </View>
    </Card>
  );
}

const useStyles = makeStyles(() => ({
  row: { flexDirection: 'row', alignItems: 'center', paddingRight: 16 },
  texts: { flex: 1, minWidth: 0 },
}));
