import { type ReactNode, useState } from 'react';
import { Pressable, Text, View } from 'react-native';
import { formatBirthday } from '@/model/times';
import type { PublicProfile } from '@/model/types/people';
import { settings } from '@/settings';
import { Card } from '@/ui/cards';
import { QrGlyph } from '@/ui/glyphs';
import { IconButton } from '@/ui/icon-button';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { useCopy } from '@/ui/use-copy';
import { formatQrHandle, ShareQr } from './qr/share-qr';

interface ProfileInfoProps {
  person: PublicProfile;
  note?: string | null;
  onCall(phone: string): void;
}

export function ProfileInfo({ person, note, onCall }: ProfileInfoProps) {
  const { username, phone, birthday } = person;
  const rows = [
    username ? <UsernameRow key="username" username={username} /> : null,
    phone ? <PhoneRow key="phone" phone={phone} onCall={onCall} /> : null,
    birthday ? <InfoRow key="birthday" label="День рождения" value={formatBirthday(birthday)} /> : null,
    note ? <InfoRow key="note" label="Заметка" value={note} labelNote="видна только Вам" /> : null,
  ].filter((row) => row !== null);
  if (rows.length === 0) return null;
  return <Card divided>{rows}</Card>;
}

interface InfoRowProps {
  label: string;
  value: string;
  /** Shown at the end of the label's line. */
  labelNote?: string;
  accent?: boolean;
  right?: ReactNode;
}

export function InfoRow({ label, value, labelNote, accent, right }: InfoRowProps) {
  const styles = useStyles();
  return (
    <View style={styles.row}>
      <View style={styles.texts}>
        <Text style={[styles.value, accent && styles.accent]} selectable={!accent}>
          {value}
        </Text>
        <View style={styles.labelLine}>
          <Text style={styles.label}>{label}</Text>
          {labelNote ? <Text style={styles.label}>{labelNote}</Text> : null}
        </View>
      </View>
      {right}
    </View>
  );
}

function UsernameRow({ username }: { username: string }) {
  const { colors } = useTheme();
  const [showsQr, setShowsQr] = useState(false);
  const link = `${settings.shortLinkSite}/@${username}`;
  const { copied, copy } = useCopy(link);
  return (
    <>
      <InfoRow
        label={copied ? 'Ссылка скопирована' : 'Имя пользователя'}
        value={`@${username}`}
        right={
          <>
            <IconButton
              icon={QrGlyph}
              size={19}
              color={colors.accent}
              hitSlop={8}
              label="QR-код профиля"
              onPress={() => setShowsQr(true)}
            />
            <IconButton
              icon="copy"
              size={19}
              color={colors.accent}
              hitSlop={8}
              label="Скопировать ссылку на профиль"
              onPress={() => void copy()}
            />
          </>
        }
      />
      {showsQr ? (
        <ShareQr link={link} label={formatQrHandle(username)} onClose={() => setShowsQr(false)} />
      ) : null}
    </>
  );
}

function PhoneRow({ phone, onCall }: { phone: string; onCall(phone: string): void }) {
  return (
    <Pressable accessibilityRole="button" onPress={() => onCall(phone)}>
      <InfoRow label="Номер телефона" value={phone} accent />
    </Pressable>
  );
}

const useStyles = makeStyles((colors) => ({
  row: { flexDirection: 'row', alignItems: 'center', gap: 16, paddingHorizontal: 16, paddingVertical: 11 },
  texts: { flex: 1, minWidth: 0, gap: 2 },
  value: { color: colors.text, fontSize: 16, lineHeight: 22 },
  accent: { color: colors.accent },
  labelLine: { flexDirection: 'row', justifyContent: 'space-between', gap: 12 },
  label: { color: colors.textSecondary, fontSize: 13, lineHeight: 18 },
}));
