import Feather from '@expo/vector-icons/Feather';
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { Pressable, Text, View } from 'react-native';
import {
  confirmSpaceVisibility,
  requestSpaceVisibilityCode,
  type SpaceVisibilityDevice,
  type SpaceVisibilityOverview,
} from '@/api/space-visibility-api';
import { useCountdown } from '@/features/auth/use-countdown';
import { readPersistedState, writePersistedState } from '@/features/auth/use-persisted-state';
import { isCodeInvalidated } from '@/features/privacy/secrets/secret-errors';
import { deviceDisplayName, devicePlatformStyle } from '@/features/settings/device-labels';
import { CODE_LENGTH } from '@/model/account-rules';
import type { EmailCodeRequest, Space, SpaceVisibilityChange } from '@/model/types/spaces';
import { BackButton } from '@/ui/back-button';
import { useBackPress } from '@/ui/back-press';
import { Button } from '@/ui/button';
import { CodeField } from '@/ui/code-field';
import { ErrorLine } from '@/ui/error-line';
import { MaterialCommunityIcons } from '@/ui/icon-sets';
import { pressFade } from '@/ui/press-fill';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { getApplyErrorText, getCooldownSeconds, getRequestErrorText } from './confirm-errors';
import { formatOtherDeviceStatus } from './switch-rows';
import type { SpaceVisibilityDraft } from './use-space-visibility-draft';

interface ConfirmStepProps {
  overview: SpaceVisibilityOverview;
  spaces: Space[];
  labelFor(space: Space): string;
  draft: SpaceVisibilityDraft;
  codeWord: string;
  onBack(): void;
  onApplied(changes: SpaceVisibilityChange[]): void;
  onClose(): void;
}

/** Asks for the code sent by email, without which nothing changes. */
export function ConfirmStep(props: ConfirmStepProps) {
  const { overview, spaces, labelFor, draft, onBack } = props;
  const styles = useStyles();
  const { colors } = useTheme();
  const confirmation = useConfirmation(props);
  useBackPress(true, onBack);
  const { requestId, email, isSending, isApplying, code, error, secondsLeft } = confirmation;
  const isWaiting = isSending || isApplying || secondsLeft > 0;
  const changedDevices = overview.devices.filter(({ id }) => draft.changedDeviceIds.includes(id));
  return (
    <View style={styles.step}>
      <View style={styles.header}>
        <BackButton hitSlop={12} onPress={() => !isApplying && onBack()} />
        <Text style={styles.headerTitle} accessibilityRole="header">
          Подтверждение изменений
        </Text>
      </View>
      <View style={styles.mail}>
        <Feather name="mail" size={26} color={colors.accent} />
      </View>
      <Text style={styles.title} accessibilityRole="header">
        Введите код из письма
      </Text>
      {requestId ? (
        <Text style={styles.subtitle}>
          {email
            ? `Мы отправили код подтверждения на вашу почту ${email}.`
            : 'Мы отправили код подтверждения на почту аккаунта.'}
        </Text>
      ) : isSending ? (
        <Text style={styles.subtitle}>Отправляем код подтверждения…</Text>
      ) : null}
      <View style={styles.code}>
        <CodeField code={code} disabled={!requestId || isApplying} onChange={confirmation.typeCode} />
      </View>
      <ErrorLine text={error} style={styles.error} />
      <View style={styles.summary}>
        {changedDevices.map((device, index) => (
          <View key={device.id} style={index > 0 && styles.nextDevice}>
            <DeviceSummary
              device={device}
              spaces={spaces}
              labelFor={labelFor}
              hiddenSpaceIds={draft.hiddenFor(device.id)}
            />
          </View>
        ))}
      </View>
      <Button
        label="Применить настройки"
        busy={isApplying}
        disabled={code.length !== CODE_LENGTH || !requestId}
        onPress={() => void confirmation.apply(code)}
      />
      <Pressable
        style={pressFade(styles.resend)}
        accessibilityRole="button"
        disabled={isWaiting}
        onPress={() => void confirmation.request()}
      >
        <Text style={[styles.resendText, isWaiting && styles.waiting]}>
          {isSending
            ? 'Отправляем…'
            : `Отправить код ещё раз${secondsLeft > 0 ? ` (${secondsLeft} сек.)` : ''}`}
        </Text>
      </Pressable>
    </View>
  );
}

const CODE_REQUEST_KEY = 'visibility-code';

/** A code sent a moment ago is still valid, but only for the same changes, which the server has stored. */
function findPendingRequest(changes: SpaceVisibilityChange[]): EmailCodeRequest | null {
  const stored = readPersistedState<{ changes: SpaceVisibilityChange[]; request: EmailCodeRequest }>(
    CODE_REQUEST_KEY,
  );
  return stored && JSON.stringify(stored.changes) === JSON.stringify(changes) ? stored.request : null;
}

function useConfirmation({ overview, draft, codeWord, onApplied, onClose }: ConfirmStepProps) {
  const [codeRequest, setCodeRequest] = useState<EmailCodeRequest | null>(null);
  const [isSending, setSending] = useState(true); // requested as soon as the step opens
  const [isApplying, setApplying] = useState(false);
  const [code, setCode] = useState('');
  const [error, setError] = useState<string | null>(null);
  const [secondsLeft, startCountdown] = useCountdown();
  const isOpen = useRef(true);
  /** Changes that the pending request will apply. */
  const requestedDraft = useRef({ changes: draft.changes, toggled: draft.toggled });

  async function request() {
    setSending(true);
    setError(null);
    const { changes, toggled } = draft;
    try {
      const response = await requestSpaceVisibilityCode(changes);
      requestedDraft.current = { changes, toggled };
      writePersistedState(CODE_REQUEST_KEY, { changes, request: response });
      setCodeRequest(response);
      startCountdown(response.resendAfterSeconds ?? 0);
      setCode('');
    } catch (reason) {
      const cooldown = getCooldownSeconds(reason);
      if (!cooldown) {
        setError(getRequestErrorText(reason));
      } else {
        startCountdown(cooldown);
        if (!codeRequest) {
          const pendingRequest = findPendingRequest(changes);
          setCodeRequest(pendingRequest);
          if (!pendingRequest)
            setError('Код уже отправлен недавно. Запросите новый, когда закончится отсчёт.');
        }
      }
    }
    setSending(false);
  }

  async function apply(digits: string) {
    if (!codeRequest || digits.length !== CODE_LENGTH || isApplying) return;
    setApplying(true);
    setError(null);
    const { changes, toggled } = requestedDraft.current;
    try {
      await confirmSpaceVisibility(codeRequest.requestId, digits, codeWord.trim());
      writePersistedState(CODE_REQUEST_KEY, null);
      // Also runs after the sheet was closed; it may then be open for something else.
      draft.clearSent(toggled);
      onApplied(changes);
      if (isOpen.current) onClose();
    } catch (reason) {
      if (isCodeInvalidated(reason)) writePersistedState(CODE_REQUEST_KEY, null);
      setError(getApplyErrorText(reason));
      setCode('');
    }
    setApplying(false);
  }

  const requestOnMount = useEffectEvent(request);
  useEffect(() => {
    isOpen.current = true;
    void requestOnMount();
    return () => {
      isOpen.current = false;
    };
  }, []);

  return {
    requestId: codeRequest?.requestId,
    email: codeRequest?.email ?? overview.email,
    isSending,
    isApplying,
    code,
    error,
    secondsLeft,
    request,
    apply,
    typeCode(digits: string) {
      setCode(digits);
      setError(null);
      if (digits.length === CODE_LENGTH) void apply(digits);
    },
  };
}

interface DeviceSummaryProps extends Pick<ConfirmStepProps, 'spaces' | 'labelFor'> {
  device: SpaceVisibilityDevice;
  hiddenSpaceIds: Set<string>;
}

function DeviceSummary({ device, spaces, labelFor, hiddenSpaceIds }: DeviceSummaryProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const { glyph, color } = devicePlatformStyle(device);
  const lastSeen = formatOtherDeviceStatus(device);
  return (
    <>
      <View style={styles.device}>
        <View style={[styles.deviceIcon, { backgroundColor: color }]}>
          <MaterialCommunityIcons name={glyph} size={18} color="#FFFFFF" />
        </View>
        <View style={styles.deviceTexts}>
          <Text style={styles.caption}>Будет применена настройка видимости на устройстве:</Text>
          <Text style={styles.deviceName}>
            {deviceDisplayName(device)}
            {device.isCurrent ? ' (это устройство)' : ''}
          </Text>
          {lastSeen ? <Text style={styles.caption}>{lastSeen}</Text> : null}
        </View>
      </View>
      <View style={styles.divider} />
      {spaces.map((space) => {
        const isHidden = hiddenSpaceIds.has(space.id);
        const isChanged = isHidden !== device.hiddenSpaceIds.includes(space.id);
        return (
          <View key={space.id} style={styles.line}>
            <View style={[styles.mark, { backgroundColor: isHidden ? colors.textSecondary : colors.online }]}>
              <Feather name={isHidden ? 'minus' : 'check'} size={11} color="#FFFFFF" />
            </View>
            <Text style={[styles.lineText, isChanged && styles.changedLine]}>
              {labelFor(space)} — {isHidden ? 'скрыть' : 'показывать'}
            </Text>
          </View>
        );
      })}
    </>
  );
}

const useStyles = makeStyles((colors) => ({
  code: { width: '100%', maxWidth: 304, alignSelf: 'center' },
  step: { gap: 14 },
  header: { flexDirection: 'row', alignItems: 'center', gap: 14 },
  headerTitle: { flex: 1, color: colors.text, fontSize: 18, fontWeight: '700' },
  mail: {
    width: 56,
    height: 56,
    alignItems: 'center',
    justifyContent: 'center',
    alignSelf: 'center',
    borderRadius: 28,
    backgroundColor: colors.fillSubtle,
  },
  title: { color: colors.text, fontSize: 18, fontWeight: '600', textAlign: 'center' },
  subtitle: { color: colors.textSecondary, fontSize: 14, lineHeight: 20, textAlign: 'center' },
  error: { textAlign: 'center' },
  summary: { padding: 14, borderRadius: 14, backgroundColor: colors.fillSubtle },
  nextDevice: { marginTop: 14, paddingTop: 14, borderTopWidth: 1, borderTopColor: colors.border },
  device: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  deviceIcon: { width: 34, height: 34, alignItems: 'center', justifyContent: 'center', borderRadius: 17 },
  deviceTexts: { flex: 1, gap: 2 },
  caption: { color: colors.textSecondary, fontSize: 12, lineHeight: 16 },
  deviceName: { color: colors.text, fontSize: 15, fontWeight: '600' },
  divider: { height: 1, marginVertical: 10, backgroundColor: colors.divider },
  line: { flexDirection: 'row', alignItems: 'center', gap: 10, paddingVertical: 4 },
  mark: { width: 18, height: 18, alignItems: 'center', justifyContent: 'center', borderRadius: 9 },
  lineText: { flex: 1, color: colors.textSecondary, fontSize: 14 },
  changedLine: { color: colors.text, fontWeight: '700' },
  resend: { alignSelf: 'center', padding: 8 },
  resendText: { color: colors.accent, fontSize: 14, fontWeight: '600' },
  waiting: { color: colors.textSecondary },
}));
