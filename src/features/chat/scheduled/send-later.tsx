import { BlurView } from 'expo-blur';
import { useRef, useState } from 'react';
import { StyleSheet } from 'react-native';
import type { ConversationContext } from '@/model/types/timeline';
import { type ScheduleRequest, useScheduledMessageStore } from '@/store/scheduled-store';
import { toast } from '@/store/toast';
import { ActionMenu } from '@/ui/action-menu';
import { useWideLayout } from '@/ui/wide-layout';
import { ScheduleMessageSheet } from './schedule-message-sheet';
import { formatScheduleConfirmation } from './schedule-texts';

type PostingTime = Pick<ScheduleRequest, 'trigger' | 'scheduledAt' | 'repeat'>;

interface SendLaterProps {
  chat: ConversationContext;
  text: string;
  /** The thread and reply target of the message. */
  target?: Pick<ScheduleRequest, 'replyToMessageId' | 'threadId'>;
  title?: string;
  /** The menu opens above the composer, which is not dimmed. */
  composerHeight: number;
  onScheduled(): void;
  /** Called only if nothing that could display the error is still open. */
  onFailed(error: string): void;
  onClose(): void;
}

/** Asks when to send the text, and schedules it on the server. */
export function SendLater(props: SendLaterProps) {
  const { chat, text, target, title, composerHeight, onScheduled, onFailed, onClose } = props;
  const [step, setStep] = useState<'menu' | 'menuBusy' | 'time' | 'timeBusy'>('menu');
  const isMenuBusy = step === 'menuBusy';
  const [error, setError] = useState<string | null>(null);
  const isClosed = useRef(false);
  const isWide = useWideLayout();
  const close = () => {
    if (isClosed.current) return;
    isClosed.current = true;
    onClose();
  };

  const schedule = async (time: PostingTime) => {
    const result = await useScheduledMessageStore.getState().schedule(chat, { text, ...target, ...time });
    if (!result.ok && !result.error) return close(); // the account has changed
    if (result.error) {
      if (time.trigger === 'WHEN_ONLINE') close(); // the menu cannot display an error
      if (isClosed.current) onFailed(result.error);
      setError(result.error);
      return setStep('time');
    }
    close();
    onScheduled();
    toast(formatConfirmation(time));
  };

  if (step === 'time' || step === 'timeBusy') {
    return (
      <ScheduleMessageSheet
        busy={step === 'timeBusy'}
        error={error}
        onCancel={close}
        onConfirm={(scheduledAt, repeat) => {
          setStep('timeBusy');
          void schedule({ trigger: 'AT_TIME', scheduledAt, repeat });
        }}
      />
    );
  }
  return (
    <>
      <BlurView style={[StyleSheet.absoluteFill, { bottom: composerHeight }]} intensity={70} tint="dark" />
      <ActionMenu
        title={title}
        items={[
          {
            icon: 'clock',
            label: 'Отправить позже',
            keepsOpen: true,
            disabled: isMenuBusy,
            onPress: () => setStep('time'),
          },
          chat.conversationType === 'direct' &&
            !chat.peerIsBot && {
              icon: 'user-check',
              label: 'Когда будет в сети',
              // Until the server responds, the text stays in the composer and could be sent twice.
              keepsOpen: true,
              disabled: isMenuBusy,
              onPress() {
                setStep('menuBusy');
                void schedule({ trigger: 'WHEN_ONLINE' });
              },
            },
        ]}
        bottomOffset={composerHeight + 8}
        rightOffset={isWide ? 8 : undefined} // near the send button
        transparentBackdrop
        onClose={close}
      />
    </>
  );
}

const formatConfirmation = ({ scheduledAt }: PostingTime): string =>
  scheduledAt ? formatScheduleConfirmation(scheduledAt) : 'Сообщение уйдёт, когда собеседник будет в сети';
