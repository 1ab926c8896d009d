import Feather from '@expo/vector-icons/Feather';
import { useState } from 'react';
import { ActivityIndicator, Pressable, StyleSheet, Text, View } from 'react-native';
import { AccountChangedError, ownUserId } from '@/core/current-account';
import { createNavigationCheck, openOrDraftDirectChat } from '@/features/navigation/open-chat';
import type { ContactCard } from '@/model/contents/contact';
import { getAvatarColor } from '@/model/people';
import { openUrl } from '@/platform/links';
import { appAlert } from '@/store/alert-store';
import { Avatar } from '@/ui/avatar';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { findCardAccount } from './card-account';
import { CONTACT_CARD, canMessageCardOwner, canSaveCard } from './contact-card-size';
import { saveContactToPhone } from './save-contact';

interface ContactCardViewProps {
  card: ContactCard;
  /** Uses the colours of the user's own messages. */
  own: boolean;
  /** Long press on a line or button, which then does nothing else. */
  onLongPress?(): void;
}

export function ContactCardView({ card, own, onLongPress }: ContactCardViewProps) {
  const styles = useStyles();
  const { name, username, organization, phones, emails, userId } = card;
  const subtitle = username ? `@${username}` : organization;
  const canMessage = canMessageCardOwner(card, ownUserId());
  const canSave = canSaveCard(card);
  const commonProps = { own, onLongPress };
  return (
    <View style={styles.card}>
      <View style={styles.head}>
        <Avatar name={name} size={CONTACT_CARD.avatar} color={getAvatarColor(userId || name)} />
        <View style={styles.texts}>
          <Text style={[styles.name, own && styles.ownText]} numberOfLines={2}>
            {name}
          </Text>
          {subtitle ? (
            <Text style={[styles.subtitle, own && styles.ownMeta]} numberOfLines={1}>
              {subtitle}
            </Text>
          ) : null}
        </View>
      </View>
      {phones.map((phone) => (
        <ContactLink
          key={phone}
          {...commonProps}
          icon="phone"
          text={phone}
          url={`tel:${phone.replace(/[^\d+]/g, '')}`}
        />
      ))}
      {emails.map((email) => (
        <ContactLink key={email} {...commonProps} icon="mail" text={email} url={`mailto:${email}`} />
      ))}
      {canMessage || canSave ? (
        <View style={styles.actions}>
          {canMessage ? <MessageButton card={card} {...commonProps} /> : null}
          {canSave ? (
            <CardButton {...commonProps} label="Сохранить" onPress={() => void saveContactToPhone(card)} />
          ) : null}
        </View>
      ) : null}
    </View>
  );
}

interface ContactLinkProps {
  icon: 'phone' | 'mail';
  text: string;
  url: string;
  own: boolean;
  onLongPress?(): void;
}

function ContactLink({ icon, text, url, own, onLongPress }: ContactLinkProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  // Fails on a device without a dialler or mail app.
  const open = () => void openUrl(url).catch(() => {});
  return (
    <Pressable style={styles.line} accessibilityRole="link" onPress={open} onLongPress={onLongPress}>
      <Feather name={icon} size={15} color={own ? colors.bubbleOwnMeta : colors.bubbleOtherMeta} />
      <Text style={[styles.linkText, own && styles.ownText]} numberOfLines={1}>
        {text}
      </Text>
    </Pressable>
  );
}

function MessageButton({ card, ...buttonProps }: ContactCardViewProps) {
  const [isBusy, setIsBusy] = useState(false);
  const openChat = async () => {
    setIsBusy(true);
    await openChatWithCardOwner(card);
    setIsBusy(false);
  };
  return <CardButton {...buttonProps} isBusy={isBusy} label="Написать" onPress={() => void openChat()} />;
}

async function openChatWithCardOwner(card: ContactCard): Promise<void> {
  const hasStayed = createNavigationCheck();
  try {
    const userId = await findCardAccount(card);
    if (!userId) {
      appAlert(
        'Не нашли в Kestrup',
        'С этим номером в Kestrup никого нет, или человек скрыл поиск по номеру.',
      );
    } else if (hasStayed()) {
      await openOrDraftDirectChat(userId);
    }
  } catch (error) {
    if (error instanceof AccountChangedError) return;
    appAlert('Не получилось', 'Попробуйте ещё раз.');
  }
}

interface CardButtonProps {
  label: string;
  own: boolean;
  /** Replaces the label with a spinner. */
  isBusy?: boolean;
  onPress(): void;
  onLongPress?(): void;
}

function CardButton({ label, own, isBusy = false, onPress, onLongPress }: CardButtonProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const color = own ? colors.bubbleOwnAccent : colors.accent;
  return (
    <Pressable
      style={styles.button}
      accessibilityRole="button"
      accessibilityLabel={label}
      accessibilityState={{ busy: isBusy }}
      disabled={isBusy}
      onPress={onPress}
      onLongPress={onLongPress}
    >
      {isBusy ? (
        <ActivityIndicator size="small" color={color} />
      ) : (
        <Text style={[styles.label, { color }]}>{label}</Text>
      )}
    </Pressable>
  );
}

const useStyles = makeStyles((colors) => ({
  card: { minWidth: 220, maxWidth: 320, paddingBottom: CONTACT_CARD.bottom },
  head: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 10,
    minHeight: CONTACT_CARD.head,
    paddingVertical: 4,
  },
  texts: { flexShrink: 1, flexGrow: 1 },
  name: { color: colors.bubbleOtherText, fontSize: 15, lineHeight: 20, fontWeight: '700' },
  subtitle: { color: colors.bubbleOtherMeta, fontSize: 13, lineHeight: 18 },
  ownText: { color: colors.bubbleOwnText },
  ownMeta: { color: colors.bubbleOwnMeta },
  line: { flexDirection: 'row', alignItems: 'center', gap: 8, height: CONTACT_CARD.line },
  linkText: { flexShrink: 1, color: colors.bubbleOtherText, fontSize: 15 },
  actions: {
    flexDirection: 'row',
    height: CONTACT_CARD.actions,
    marginTop: CONTACT_CARD.aboveActions,
    borderTopWidth: StyleSheet.hairlineWidth,
    borderTopColor: colors.hairline,
  },
  button: { flex: 1, alignItems: 'center', justifyContent: 'center' },
  label: { fontSize: 14, fontWeight: '600' },
}));
