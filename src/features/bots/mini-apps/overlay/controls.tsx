import { StyleSheet, View } from 'react-native';
import type { MiniAppSession } from '@/model/types/bots';
import type { MiniAppColors } from './colors';
import { RoundButton, type RoundButtonProps } from './round-button';
import { SheetHeader } from './sheet-header';

interface ControlsProps {
  session: MiniAppSession;
  colors: MiniAppColors;
  /** The page handles going back. */
  hasBackButton: boolean;
  isSeparateWindow: boolean;
  onBackOrClose(): void;
  onMinimize(): void;
  onMenu(): void;
}

/** Header by which the sheet is dragged. The desktop shell finds it by its id. */
export function OverlayHeader(props: ControlsProps) {
  const { session, colors, isSeparateWindow } = props;
  const background = colors.isHeaderLight ? 'light' : 'dark';
  return (
    <View id="mini-app-header" collapsable={false}>
      <SheetHeader
        title={session.botName}
        color={colors.header}
        titleColor={colors.title}
        hasGrabber={!isSeparateWindow}
        left={<LeaveButton {...props} background={background} />}
        right={<RightButtons {...props} background={background} />}
      />
    </View>
  );
}

/** Buttons over a full-screen page. Touches between them reach the page. */
export function FloatingControls({ top, ...props }: ControlsProps & { top: number }) {
  return (
    <View id="mini-app-floating" style={[styles.floating, { top: top + 6 }]}>
      {props.isSeparateWindow ? <View id="mini-app-drag" style={styles.windowDrag} /> : null}
      <LeaveButton {...props} background="page" />
      <RightButtons {...props} background="page" />
    </View>
  );
}

type ButtonsProps = ControlsProps & Pick<RoundButtonProps, 'background'>;

function LeaveButton({ hasBackButton, background, onBackOrClose }: ButtonsProps) {
  return (
    <RoundButton
      icon={hasBackButton ? 'arrow-left' : 'x'}
      label={hasBackButton ? 'Назад' : 'Закрыть'}
      background={background}
      onPress={onBackOrClose}
    />
  );
}

function RightButtons({ isSeparateWindow, background, onMinimize, onMenu }: ButtonsProps) {
  return (
    <View style={styles.right}>
      {isSeparateWindow ? null : (
        <RoundButton icon="chevron-down" label="Свернуть" background={background} onPress={onMinimize} />
      )}
      <RoundButton icon="more-vertical" label="Меню" background={background} onPress={onMenu} />
    </View>
  );
}

const styles = StyleSheet.create({
  right: { flexDirection: 'row', gap: 6 },
  floating: {
    position: 'absolute',
    right: 10,
    left: 10,
    flexDirection: 'row',
    justifyContent: 'space-between',
    pointerEvents: 'box-none',
  },
  windowDrag: { position: 'absolute', top: -6, right: -10, left: -10, height: 48 },
});
