import { View } from 'react-native';
import { getAvatarColor } from '@/model/people';
import type { MessageRow } from '@/model/types/timeline';
import { Avatar } from '@/ui/avatar';
import { FailsAlone } from '@/ui/fails-alone';
import { hitArea } from '@/ui/hit-area';
import { makeStyles } from '@/ui/theme/make-styles';
import { openSenderChat } from '../actions/open-sender';
import { BelowBubble } from '../bots/below-bubble';
import { isBeingWritten } from '../bots/bot-draft';
import { contentView } from '../contents';
import { useChatState, useChatView } from '../contract';
import { BubbleButton } from './bubble-button';
import { AVATAR_SIZE } from './bubble-width';
import { MessageBubble } from './message-bubble';
import { RowFrame } from './row-frame';
import { hasSenderLines } from './sender-line';
import { SideActions } from './side-actions';
import { SwipeToReply } from './swipe-to-reply';

/** One message of the timeline, or one notice. */
export function ConversationRow({ row }: { row: MessageRow }) {
  return (
    <FailsAlone of={row} text="Не удалось показать сообщение">
      <Row row={row} />
    </FailsAlone>
  );
}

function Row({ row }: { row: MessageRow }) {
  const { Body, isWholeRow } = contentView(row);
  if (isWholeRow) return <Body row={row} ownSide={false} />;
  if (!isBeingWritten(row)) return <MessageLine row={row} />;
  return (
    <View pointerEvents="none">
      <MessageLine row={row} />
    </View>
  );
}

function MessageLine({ row }: { row: MessageRow }) {
  const styles = useStyles();
  const isPost = useChatState(({ detail }) => Boolean(detail?.isChannel));
  const isGroup = useChatState(({ detail }) => hasSenderLines(detail));
  const ownSide = row.isOwn && !isPost;
  const senderId = isGroup && !row.isOwn ? row.senderId : null;
  return (
    <SwipeToReply row={row}>
      <RowFrame row={row} ownSide={ownSide} avatar={senderId ? <SenderAvatar senderId={senderId} /> : null}>
        <View style={styles.bubble}>
          <MessageBubble row={row} ownSide={ownSide} senderId={senderId} />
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
