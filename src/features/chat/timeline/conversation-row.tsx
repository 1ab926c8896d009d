import { View } from 'react-native';
import { getAvatarColor } from '@/model/people';
import type { MessageRow } from '@/model/types/timeline';
import { Avatar } from '@/ui/avatar';
import { ErrorBoundary } from '@/ui/error-boundary';
import { hitArea } from '@/ui/hit-area';
import { makeStyles } from '@/ui/theme/make-styles';
import { openSenderChat } from '../actions/open-sender';
import { BelowBubble } from '../bubble/below-bubble';
import { BubbleButton } from '../bubble/bubble-button';
import { AVATAR_SIZE } from '../bubble/bubble-width';
import { MessageBubble } from '../bubble/message-bubble';
import type { MessageRenderer } from '../bubble/message-renderer';
import { RowFrame } from '../bubble/row-frame';
import { hasSenderLines } from '../bubble/sender-line';
import { SideActions } from '../bubble/side-actions';
import { SwipeToReply } from '../bubble/swipe-to-reply';
import { useChatState, useChatView } from '../chat-view';
import { getMessageRenderer } from '../contents';
import { isBeingWritten } from '../contents/bot-draft';

export function ConversationRow({ row }: { row: MessageRow }) {
  return (
    <ErrorBoundary resetKey={row} text="Не удалось показать сообщение">
      <Row row={row} />
    </ErrorBoundary>
  );
}

function Row({ row }: { row: MessageRow }) {
  const content = getMessageRenderer(row);
  if (content.isWholeRow) return <content.Body row={row} ownSide={false} />;
  if (!isBeingWritten(row)) return <MessageLine row={row} content={content} />;
  return (
    <View pointerEvents="none">
      <MessageLine row={row} content={content} />
    </View>
  );
}

function MessageLine({ row, content }: { row: MessageRow; content: MessageRenderer }) {
  const styles = useStyles();
  const isPost = useChatState(({ detail }) => Boolean(detail?.isChannel));
  const isGroup = useChatState(({ detail }) => hasSenderLines(detail));
  const ownSide = row.isOwn && !isPost;
  const senderId = isGroup && !row.isOwn ? row.senderId : null;
  return (
    <SwipeToReply row={row}>
      <RowFrame row={row} ownSide={ownSide} avatar={senderId ? <SenderAvatar senderId={senderId} /> : null}>
        <View style={styles.bubble}>
          <MessageBubble row={row} content={content} ownSide={ownSide} senderId={senderId} />
          <BelowBubble row={row} hasAvatar={senderId !== null} />
        </View>
        <SideActions row={row} />
      </RowFrame>
    </SwipeToReply>
  );
}

function SenderAvatar({ senderId }: { senderId: string }) {
  const view = useChatView();
  const name = useChatState(({ people }) => people.names[senderId]);
  const uri = useChatState(({ people }) => people.avatars[senderId]);
  const isBot = useChatState(({ people }) => people.botIds.has(senderId));
  return (
    <BubbleButton
      {...hitArea(4)}
      accessibilityLabel={`Написать: ${name ?? 'участник'}`}
      onPress={() => void openSenderChat(view, senderId)}
    >
      <Avatar
        size={AVATAR_SIZE}
        name={name ?? '?'}
        color={getAvatarColor(senderId)}
        uri={uri}
        botBadge={isBot}
      />
    </BubbleButton>
  );
}

const useStyles = makeStyles(() => ({
  bubble: { flexShrink: 1 },
}));
