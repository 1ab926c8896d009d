import Feather from '@expo/vector-icons/Feather';
import { Text, View } from 'react-native';
import type { PrivacySettings } from '@/model/types/people';
import { SettingsSection } from '@/ui/settings-page';
import { SettingsRow } from '@/ui/settings-row';
import { SkeletonBar } from '@/ui/skeleton-bar';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { AUDIENCES, type PrivacyRule } from './audiences';

interface AudienceSectionProps {
  label: string;
  hint?: string;
  rules: readonly PrivacyRule[];
  /** Null until loaded. */
  settings: PrivacySettings | null;
  saving: ReadonlySet<keyof PrivacySettings>;
  isLocked(rule: PrivacyRule): boolean;
  onOpen(rule: PrivacyRule): void;
}

/** Lists privacy settings, each with its selected audience. */
export function AudienceSection(props: AudienceSectionProps) {
  const { label, hint, rules, settings, saving, isLocked, onOpen } = props;
  return (
    <SettingsSection label={label} hint={hint}>
      {rules.map((rule) => {
        const isSaving = saving.has(rule.field);
        const audience =
          settings && !isSaving ? <Audience value={settings[rule.field]} isLocked={isLocked(rule)} /> : null;
        return (
          <SettingsRow
            key={rule.field}
            title={rule.title}
            disabled={!settings}
            busy={isSaving}
            right={settings ? audience : <SkeletonBar width={64} />}
            onPress={() => onOpen(rule)}
          />
        );
      })}
    </SettingsSection>
  );
}

function Audience({ value, isLocked }: { value: string; isLocked: boolean }) {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <View style={styles.audience}>
      <Text style={styles.text}>{AUDIENCES.find((audience) => audience.value === value)?.label}</Text>
      <Feather name={isLocked ? 'lock' : 'chevron-right'} size={18} color={colors.textSecondary} />
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  audience: { flexDirection: 'row', alignItems: 'center', gap: 6 },
  text: { color: colors.textSecondary, fontSize: 15 },
}));
