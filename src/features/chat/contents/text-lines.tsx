import { View } from 'react-native';
import { kindAllows } from '@/model/message-content';
import { stripQuoteRange } from '@/model/quote-range';
import type { MessageRow } from '@/model/types/timeline';
import { useTheme } from '@/ui/theme/use-theme';
import { toggleChecklistBox } from '../actions/toggle-checklist-box';
import { sendTappedCommand } from '../bots/send-to-bot';
import type { ContentProps } from '../bubble/message-renderer';
import { useChatView } from '../chat-view';
import { useHasBots } from '../people/use-chat-bots';
import { MessageText, type TextContext } from '../text/message-text';
import { getMessageTextProps } from '../text/selected-text';
import { useTextContext } from './use-text-context';

const LINE_HEIGHT = 21;
const CHARACTER_WIDTH = 8;

const MISSING_KEY_TEXT =
  '🔒 Ждём ключ шифрования\nКлюч к этому сообщению пока есть только у собеседника и на других ваших устройствах. Он придёт сам, когда кто-то из них будет в сети, пока этот чат открыт у вас. Затем сообщения расшифруются автоматически.';

/** Returns markup. */
function getDisplayedText(row: MessageRow): string {
  if (row.decodeStatus === 'failed') return '⚠️ Не удалось расшифровать сообщение';
  if (row.decodeStatus === 'missing_session') return MISSING_KEY_TEXT;
  return stripQuoteRange(row.renderText ?? '') || '…';
}

export function TextLines({ row, ownSide }: ContentProps) {
  const view = useChatView();
  const { colors } = useTheme();
  const hasBots = useHasBots();
  const canToggleChecks = row.isOwn && row.messageId !== null && kindAllows(row).edit;
  const context: TextContext = {
    ...useTextContext(),
    onCommandPress: hasBots ? (command) => sendTappedCommand(view, row, command) : undefined,
    onToggleCheck: canToggleChecks ? (box) => void toggleChecklistBox(view, row, box) : undefined,
  };
  const color = ownSide ? colors.bubbleOwnText : colors.bubbleOtherText;
  return (
    <View {...getMessageTextProps(row)}>
      <MessageText
        text={getDisplayedText(row)}
        style={{ color, fontSize: 16, lineHeight: LINE_HEIGHT }}
        context={context}
      />
    </View>
  );
}

/** An estimate: the exact text width is only known after rendering. */
export function getTextLinesHeight(row: MessageRow, width: number): number {
  const charactersPerLine = Math.max(10, Math.floor(width / CHARACTER_WIDTH));
  let lines = 0;
  for (const line of getDisplayedText(row).split('\n'))
    lines += Math.max(1, Math.ceil(line.length / charactersPerLine));
  return lines * LINE_HEIGHT;
}
