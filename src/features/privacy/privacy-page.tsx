import { useState } from 'react';
import { toast } from '@/store/toast';
import { ChoiceSheet } from '@/ui/choice-sheet';
import { ErrorLine } from '@/ui/error-line';
import { LoadError } from '@/ui/loading-placeholder';
import { SettingsPage } from '@/ui/settings-page';
import { makeStyles } from '@/ui/theme/make-styles';
import { useConfirm } from '@/ui/use-confirm';
import { createSettingsRoute } from '@/ui/wide-layout';
import { AudienceSection } from './audience-section';
import { AUDIENCES, PROFILE_AND_CONTACT_RULES, type PrivacyRule, SEARCH_RULES } from './audiences';
import { BlockedSection } from './blocked-section';
import { deleteImported } from './contact-privacy';
import { ContactsSection } from './contacts-section';
import { SecretPhrasesSection } from './secrets/secret-phrases-section';
import { usePrivacy } from './use-privacy';

/** Settings for who can see, find and message the user, and for what reveals hidden chats and spaces. */
export function PrivacyPage() {
  const styles = useStyles();
  const { settings, saving, loadError, error, isChild, change } = usePrivacy();
  const [openRule, setOpenRule] = useState<PrivacyRule | null>(null);
  const deletion = useContactDeletion();
  const isLocked = ({ isParental }: PrivacyRule) => isChild && isParental === true;
  const openUnlessLocked = (rule: PrivacyRule) => {
    if (isLocked(rule)) toast('Эту настройку определяет родительский контроль');
    else setOpenRule(rule);
  };
  const sectionProps = { settings, saving, isLocked, onOpen: openUnlessLocked };
  return (
    <SettingsPage
      title="Конфиденциальность"
      error={error}
      overlay={
        openRule && settings ? (
          <ChoiceSheet
            title={openRule.title}
            explanation={openRule.explanation}
            choices={AUDIENCES}
            chosen={settings[openRule.field]}
            onChoose={(audience) => {
              setOpenRule(null);
              void change(openRule.field, audience);
            }}
            onClose={() => setOpenRule(null)}
          />
        ) : (
          deletion.confirmDialog.element
        )
      }
    >
      <LoadError {...loadError} />
      <ErrorLine text={error} style={styles.error} />
      <AudienceSection
        label="Конфиденциальность"
        hint={
          isChild
            ? 'Кто может писать, звонить и приглашать, а также видимость телефона и дня рождения определяет родительский контроль.'
            : undefined
        }
        rules={PROFILE_AND_CONTACT_RULES}
        {...sectionProps}
      />
      <AudienceSection label="Кто может меня найти" rules={SEARCH_RULES} {...sectionProps} />
      <BlockedSection />
      <SecretPhrasesSection />
      <ContactsSection
        isDeleting={deletion.isRunning}
        deletionCount={deletion.count}
        onDelete={deletion.ask}
      />
    </SettingsPage>
  );
}

export const PrivacyScreen = createSettingsRoute('privacy', PrivacyPage);

/** Deletes imported contacts after confirmation. The dialog stays open until they are deleted. */
function useContactDeletion() {
  const confirmDialog = useConfirm();
  const [isRunning, setRunning] = useState(false);
  const [count, setCount] = useState(0);
  const run = async () => {
    setRunning(true);
    const message = await deleteImported();
    if (message) toast(message);
    setRunning(false);
    setCount((previous) => previous + 1);
  };
  const ask = () =>
    confirmDialog.ask({
      title: 'Удалить импортированные контакты?',
      message:
        'Контакты, добавленные вручную, останутся — удалятся только те, что появились из импорта телефонной книги.',
      cancelLabel: 'Отменить',
      confirmLabel: 'Удалить',
      destructive: true,
      onConfirm: run,
    });
  return { isRunning, count, confirmDialog, ask };
}

const useStyles = makeStyles(() => ({
  error: { textAlign: 'center' },
}));
