import { CallSystemMessage } from '@/features/calls/call-notice';
import { formatClockTime } from '@/model/times';
import { useAuthStore } from '@/store/auth-store';
import { isCallable, placeCall } from '../actions/place-call';
import type { ContentProps, MessageRenderer } from '../bubble/message-renderer';
import { RowFrame } from '../bubble/row-frame';
import { useChatState, useChatView } from '../chat-view';

/** Displayed on the right, whoever called. */
export const callRenderer: MessageRenderer = { Body: CallNotice, height: () => 65, isWholeRow: true };

function CallNotice({ row }: ContentProps) {
  const view = useChatView();
  const ownId = useAuthStore((state) => state.user?.id);
  const canCall = useChatState(
    ({ detail, selectedIds }) => selectedIds === null && detail !== null && isCallable(detail),
  );
  return (
    <RowFrame row={row} ownSide>
      <CallSystemMessage
        payload={row.systemNoticePayload ?? { type: 'CALL' }}
        currentUserId={ownId}
        timeLabel={formatClockTime(row.createdAt)}
        onCallBack={canCall ? (media) => placeCall(view, media) : undefined}
      />
    </RowFrame>
  );
}
