import Feather from '@expo/vector-icons/Feather';
import { ActivityIndicator, Pressable, ScrollView, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { getDisplayName } from '@/model/people';
import {
  formatBirthdayInput,
  missingRequiredProfileFields,
  phoneNeedsVerification,
  stripInvalidPersonNameChars,
} from '@/model/profile-rules';
import type { SessionUser } from '@/model/types/session';
import { settings } from '@/settings';
import { useAuthStore } from '@/store/auth-store';
import { useSpacesStore } from '@/store/spaces-store';
import { BottomNavScrim } from '@/ui/bottom-sheet';
import { Card, CardTextInput } from '@/ui/cards';
import { ErrorLine } from '@/ui/error-line';
import { IconButton } from '@/ui/icon-button';
import { KeyboardAvoidingArea } from '@/ui/keyboard-avoiding-area';
import { PillTab, PillTabsGroup, PillTabsScroller } from '@/ui/pill-tabs';
import { PhoneScreenHeader } from '@/ui/screen-header';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { useCopy } from '@/ui/use-copy';
import { createSettingsRoute } from '@/ui/wide-layout';
import { DeleteAccountSection } from './delete-account-section';
import { EmailSection } from './email-section';
import { FieldHint, FieldSection } from './field-section';
import { PhoneSection } from './phone-section';
import { MAX_BIO_LENGTH } from './registration-rules';
import { GLOBAL_NAME, useAccountForm } from './use-account-form';

export function AccountPage() {
  const styles = useStyles();
  const { colors } = useTheme();
  const user = useAuthStore((state) => state.user);
  if (user) return <AccountForm user={user} />;
  return (
    <View style={[styles.page, styles.waiting]}>
      <ActivityIndicator color={colors.accent} />
    </View>
  );
}

export const AccountScreen = createSettingsRoute('account', AccountPage);

type Form = ReturnType<typeof useAccountForm>;

function AccountForm({ user }: { user: SessionUser }) {
  const styles = useStyles();
  const { bottom } = useSafeAreaInsets();
  const form = useAccountForm(user);
  return (
    <KeyboardAvoidingArea style={styles.page}>
      <PhoneScreenHeader title="Аккаунт" right={<SaveControl form={form} />} />
      <ScrollView
        keyboardShouldPersistTaps="handled"
        contentContainerStyle={[styles.column, { paddingBottom: bottom + 24 }]}
      >
        <NameTabs form={form} />
        <MissingDataBanner user={user} />
        <NameSection user={user} form={form} />
        <UsernameSection user={user} form={form} />
        <PhoneSection user={user} />
        <EmailSection email={user.email ?? ''} />
        <FieldSection label="День рождения" error={form.errors.birthday}>
          <Card>
            <CardTextInput
              placeholder="ДД.ММ.ГГГГ"
              keyboardType="number-pad"
              value={form.texts.birthday}
              onChangeText={(text) => form.change('birthday', formatBirthdayInput(text))}
            />
          </Card>
        </FieldSection>
        <FieldSection
          label="О себе"
          right={<Text style={styles.counter}>{MAX_BIO_LENGTH - form.texts.bio.length}</Text>}
          error={form.errors.bio}
        >
          <Card>
            <CardTextInput
              placeholder="Напишите немного о себе"
              multiline
              maxLength={MAX_BIO_LENGTH}
              value={form.texts.bio}
              onChangeText={(text) => form.change('bio', text)}
            />
          </Card>
        </FieldSection>
        <DeleteAccountSection />
      </ScrollView>
      <BottomNavScrim />
    </KeyboardAvoidingArea>
  );
}

function SaveControl({ form }: { form: Form }) {
  const { colors } = useTheme();
  if (form.saving) return <ActivityIndicator size="small" color={colors.accent} />;
  if (!form.isChanged) return null;
  return (
    <IconButton
      icon="check"
      size={24}
      color={colors.accent}
      hitSlop={12}
      label="Сохранить"
      onPress={form.save}
    />
  );
}

function NameTabs({ form }: { form: Form }) {
  const { spaces, spaceNames } = useSpacesStore();
  const otherSpaces = spaces.filter((space) => !space.isLegacy);
  if (otherSpaces.length === 0) return null;
  return (
    <PillTabsScroller fullBleed>
      <PillTabsGroup>
        <PillTab label="Глобал" active={!form.space} onPress={() => form.selectTab(GLOBAL_NAME)} />
        {otherSpaces.map(({ id }) => (
          <PillTab
            key={id}
            label={spaceNames[id] || 'Пространство'}
            active={form.space?.id === id}
            onPress={() => form.selectTab(id)}
          />
        ))}
      </PillTabsGroup>
    </PillTabsScroller>
  );
}

function getMissingDataText(user: SessionUser): string | null {
  if (phoneNeedsVerification(user)) {
    return 'Подтвердите номер телефона: нажмите «Подтвердить» под номером и позвоните на показанный номер. Скоро доступ к приложению без подтверждённого номера будет закрыт.';
  }
  const hasMissingFields = missingRequiredProfileFields(user).length > 0;
  return hasMissingFields ? 'Заполните обязательные данные профиля — они отмечены красным.' : null;
}

function MissingDataBanner({ user }: { user: SessionUser }) {
  const styles = useStyles();
  const { colors } = useTheme();
  const text = getMissingDataText(user);
  if (!text) return null;
  return (
    <View style={styles.banner} accessibilityRole="alert">
      <Feather name="alert-circle" size={20} color={colors.danger} />
      <Text style={styles.bannerText}>{text}</Text>
    </View>
  );
}

function NameSection({ user, form }: { user: SessionUser; form: Form }) {
  const isNameMissing = !form.space && missingRequiredProfileFields(user).includes('displayName');
  const globalFirstName = getDisplayName(user).split(' ')[0];
  return (
    <FieldSection label={form.space ? 'Имя в этом пространстве' : 'Ваше имя'} required={isNameMissing}>
      <Card divided invalid={isNameMissing}>
        <CardTextInput
          placeholder={(form.space && globalFirstName) || 'Имя'}
          value={form.texts.firstName}
          onChangeText={(text) => form.change('firstName', stripInvalidPersonNameChars(text))}
        />
        <CardTextInput
          placeholder="Фамилия"
          value={form.texts.lastName}
          onChangeText={(text) => form.change('lastName', stripInvalidPersonNameChars(text))}
        />
      </Card>
      <ErrorLine isBelowField text={form.errors.name} />
      {form.space ? (
        <FieldHint>
          Отдельное имя только для этого пространства. Логин и остальные настройки профиля не меняются.
        </FieldHint>
      ) : null}
    </FieldSection>
  );
}

function UsernameSection({ user, form }: { user: SessionUser; form: Form }) {
  return (
    <FieldSection label="Никнейм">
      <Card>
        <CardTextInput
          placeholder="Никнейм"
          autoCapitalize="none"
          autoCorrect={false}
          value={form.texts.username}
          onChangeText={(text) => form.change('username', text)}
        />
      </Card>
      <ErrorLine isBelowField text={form.errors.username} />
      {user.username ? <ProfileLink link={`${settings.shortLinkSite}/@${user.username}`} /> : null}
    </FieldSection>
  );
}

function ProfileLink({ link }: { link: string }) {
  const styles = useStyles();
  const { colors } = useTheme();
  const { copied, copy } = useCopy(link);
  return (
    <Pressable accessibilityRole="button" style={styles.copyRow} onPress={copy}>
      <Feather name="link" size={15} color={colors.accent} />
      <Text style={styles.copyText} numberOfLines={1}>
        {copied ? 'Ссылка скопирована' : `Копировать ссылку ${link.replace(/^https?:\/\//, '')}`}
      </Text>
    </Pressable>
  );
}

const useStyles = makeStyles((colors) => ({
  page: { flex: 1, backgroundColor: colors.background },
  waiting: { alignItems: 'center', justifyContent: 'center' },
  column: { width: '100%', maxWidth: 640, alignSelf: 'center', gap: 22, padding: 16 },
  banner: {
    flexDirection: 'row',
    gap: 12,
    padding: 14,
    borderRadius: 14,
    borderWidth: 1,
    borderColor: colors.danger,
  },
  bannerText: { flex: 1, color: colors.text, fontSize: 14, lineHeight: 20 },
  counter: { color: colors.textSecondary, fontSize: 13 },
  copyRow: { flexDirection: 'row', alignItems: 'center', gap: 8, paddingHorizontal: 4, paddingVertical: 10 },
  copyText: { flex: 1, color: colors.accent, fontSize: 14 },
}));
