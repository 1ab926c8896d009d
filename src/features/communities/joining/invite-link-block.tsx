import { useState } from 'react';
import { ActivityIndicator, Text, View } from 'react-native';
import type { InviteLink } from '@/api/group-invites-api';
import { AccountChangedError } from '@/core/current-account';
import { shareLink } from '@/features/people/share-link';
import { appAlert, confirmAction } from '@/store/alert-store';
import type { Icon } from '@/ui/glyph';
import { QrGlyph } from '@/ui/glyphs';
import { IconButton } from '@/ui/icon-button';
import { LoadingPlaceholder } from '@/ui/loading-placeholder';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { usePageQuery } from '@/ui/use-page-query';

/** Requests for the invite links of groups or spaces. */
export interface InviteLinks {
  get(id: string): Promise<InviteLink>;
  /** Creates a new link and revokes the old one. */
  reset(id: string): Promise<InviteLink>;
  buildUrl(token: string): string;
}

interface InviteLinkBlockProps {
  links: InviteLinks;
  id: string;
  onShowQr(link: string): void;
}

/** Invite link of a group or space, with its actions. */
export function InviteLinkBlock({ links, id, onShowQr }: InviteLinkBlockProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const { value, loadError, reload, change } = usePageQuery(
    id,
    () => links.get(id),
    'Не удалось загрузить ссылку',
  );
  const link = value && links.buildUrl(value.token);
  const [isResetting, setResetting] = useState(false);

  const resetLink = async () => {
    setResetting(true);
    try {
      const newLink = await links.reset(id);
      change(() => newLink);
    } catch (error) {
      if (error instanceof AccountChangedError) return;
      appAlert('Ошибка', 'Не удалось обновить ссылку');
      await reload(); // only the response may be lost, with the old link already revoked
    }
    setResetting(false);
  };
  const confirmReset = () =>
    confirmAction(
      'Обновить ссылку-приглашение?',
      'Старая ссылка перестанет работать — все, у кого она есть, больше не смогут ей воспользоваться.',
      'Обновить',
      resetLink,
    );
  return (
    <View style={styles.block}>
      <Text style={styles.title}>Ссылка-приглашение</Text>
      {link ? (
        <View style={styles.row}>
          <Text style={styles.link} numberOfLines={1}>
            {link}
          </Text>
          <LinkButton icon={QrGlyph} label="QR-код ссылки" onPress={() => onShowQr(link)} />
          <LinkButton icon="share-2" label="Поделиться ссылкой" onPress={() => void shareLink(link)} />
          {isResetting ? (
            <ActivityIndicator size="small" color={colors.accent} />
          ) : (
            <LinkButton icon="refresh-cw" label="Обновить ссылку" onPress={confirmReset} />
          )}
        </View>
      ) : (
        <LoadingPlaceholder {...loadError} />
      )}
    </View>
  );
}

interface LinkButtonProps {
  icon: Icon;
  label: string;
  onPress(): void;
}

function LinkButton({ icon, label, onPress }: LinkButtonProps) {
  const { colors } = useTheme();
  return <IconButton icon={icon} color={colors.accent} hitSlop={8} label={label} onPress={onPress} />;
}

const useStyles = makeStyles((colors) => ({
  block: { gap: 8, paddingHorizontal: 16, paddingVertical: 12 },
  title: { color: colors.textSecondary, fontSize: 13, lineHeight: 18, fontWeight: '600' },
  row: { flexDirection: 'row', alignItems: 'center', gap: 18, minHeight: 24 },
  link: { flex: 1, minWidth: 0, color: colors.accent, fontSize: 15, lineHeight: 20 },
}));
