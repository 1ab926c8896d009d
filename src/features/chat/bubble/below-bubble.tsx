import type { MessageRow } from '@/model/types/timeline';
import { useBotInfo } from '@/store/bot-store';
import { BotInlineKeyboard, INLINE_BUTTON_GAP, INLINE_BUTTON_HEIGHT } from '../bots/inline-keyboard';
import { handleInlineButtonPress } from '../bots/press-inline-button';
import { useChatState, useChatView } from '../chat-view';
import { useBubbleMaxWidth } from './bubble-width';
import { AssistantCaption, hasAssistantCaption } from './via-bot-label';

/** Only for messages the server has: before that, the buttons would mean nothing to the bot. */
const getInlineButtons = ({ messageId, botMarkup }: MessageRow) => (messageId && botMarkup?.inline) || null;

const CAPTION_HEIGHT = 17;

export const getBelowBubbleHeight = (row: MessageRow) =>
  (getInlineButtons(row)?.length ?? 0) * (INLINE_BUTTON_HEIGHT + INLINE_BUTTON_GAP) +
  (hasAssistantCaption(row) ? CAPTION_HEIGHT : 0);

/** Anyone can craft a message with buttons, so only those of bots are displayed, members or not. */
function useBotButtons(row: MessageRow) {
  const buttons = getInlineButtons(row);
  const isMemberBot = useChatState(({ people }) => people.botIds.has(row.senderId ?? ''));
  const guestBot = useBotInfo(row.senderId, buttons !== null && !isMemberBot && !row.isOwn);
  return isMemberBot || guestBot ? buttons : null;
}

/** What bots add to a message. */
export function BelowBubble({ row, hasAvatar }: { row: MessageRow; hasAvatar: boolean }) {
  const buttons = useBotButtons(row);
  return (
    <>
      {hasAssistantCaption(row) ? <AssistantCaption row={row} /> : null}
      {buttons ? <Buttons row={row} rows={buttons} hasAvatar={hasAvatar} /> : null}
    </>
  );
}

interface ButtonsProps {
  row: MessageRow;
  rows: NonNullable<ReturnType<typeof getInlineButtons>>;
  hasAvatar: boolean;
}

function Buttons({ row, rows, hasAvatar }: ButtonsProps) {
  const view = useChatView();
  const isSelecting = useChatState((state) => state.selectedIds !== null);
  return (
    <BotInlineKeyboard
      rows={rows}
      maxWidth={useBubbleMaxWidth(hasAvatar)}
      disabled={isSelecting}
      onPress={(button, index) => handleInlineButtonPress(view, row, button, index)}
    />
  );
}
