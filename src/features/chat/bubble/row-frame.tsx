import type { ReactNode } from 'react';
import { Pressable, View } from 'react-native';
import { formatClockTime } from '@/model/times';
import type { MessageRow } from '@/model/types/timeline';
import { makeStyles } from '@/ui/theme/make-styles';
import { useChatState } from '../chat-view';
import { getAuthorLabel } from '../rows/reply-quote';
import { LongPressContext } from './bubble-button';
import { ROW_PADDING } from './bubble-width';
import { AvatarBesideMark, SelectionMark, SelectionShift } from './selection-mark';
import { useLongPressToSelect, useRowPressHandlers } from './use-row-press-handlers';

interface RowFrameProps {
  row: MessageRow;
  ownSide: boolean;
  /** The sender's avatar beside the bubble. */
  avatar?: ReactNode;
  children: ReactNode;
}

/** A pressable row as wide as the timeline, with a selection mark. */
export function RowFrame({ row, ownSide, avatar, children }: RowFrameProps) {
  const styles = useStyles();
  const pressHandlers = useRowPressHandlers(row);
  const isSelecting = useChatState((state) => state.selectedIds !== null);
  const author = useChatState(({ detail, people }) => getAuthorLabel(row, detail, people));
  return (
    // For screen readers, a message is one item that contains its buttons.
    <Pressable
      role="article"
      aria-label={`${author}, ${formatClockTime(row.createdAt)}`}
      accessible={false}
      tabIndex={isSelecting ? 0 : -1}
      {...pressHandlers}
    >
      <LongPressContext value={useLongPressToSelect(row)}>
        <SelectionShift active={isSelecting && !ownSide} hasAvatar={Boolean(avatar)}>
          <View style={[styles.line, ownSide ? styles.own : styles.other]}>
            {avatar ? <AvatarBesideMark active={isSelecting}>{avatar}</AvatarBesideMark> : null}
            {children}
          </View>
        </SelectionShift>
      </LongPressContext>
      <SelectionMark row={row} />
    </Pressable>
  );
}

const useStyles = makeStyles(() => ({
  line: {
    flexDirection: 'row',
    alignItems: 'flex-end',
    gap: 6,
    paddingHorizontal: ROW_PADDING,
    marginVertical: 4,
  },
  own: { flexDirection: 'row-reverse' }, // screen readers read the content before its buttons
  other: { justifyContent: 'flex-start' },
}));
