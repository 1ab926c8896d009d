import { Component, type ReactNode } from 'react';
import { Text, View } from 'react-native';
import { createDevLogger } from '@/tools/dev-logger';
import { Button } from './button';
import { makeStyles } from './theme/make-styles';

const log = createDevLogger('error-boundary');

interface ErrorBoundaryProps {
  /** The rendered data, which may have caused the error: another object triggers a new attempt. */
  resetKey?: unknown;
  /** Displayed in place of the content that failed to render. */
  text: string;
  /** For whole screens only. Around anything smaller, the rest of the screen still works. */
  onLeave?(): void;
  children: ReactNode;
}

interface ErrorBoundaryState {
  lastResetKey: unknown;
  hasFailed: boolean;
}

/**
 * Keeps a component that fails to render from taking down the whole page. React only supports this as a
 * class.
 */
export class ErrorBoundary extends Component<ErrorBoundaryProps, ErrorBoundaryState> {
  override state: ErrorBoundaryState = { lastResetKey: this.props.resetKey, hasFailed: false };

  static getDerivedStateFromError(): Partial<ErrorBoundaryState> {
    return { hasFailed: true };
  }

  static getDerivedStateFromProps({ resetKey }: ErrorBoundaryProps, { lastResetKey }: ErrorBoundaryState) {
    return resetKey === lastResetKey ? null : { lastResetKey: resetKey, hasFailed: false };
  }

  override componentDidCatch(error: unknown) {
    log(this.props.text, { error: String(error) });
  }

  override render() {
    const { text, onLeave, children } = this.props;
    if (!this.state.hasFailed) return children;
    return <Failure text={text} onRetry={() => this.setState({ hasFailed: false })} onLeave={onLeave} />;
  }
}

interface FailureProps {
  text: string;
  onRetry(): void;
  onLeave?(): void;
}

function Failure({ text, onRetry, onLeave }: FailureProps) {
  const styles = useStyles();
  return (
    <View style={[styles.container, onLeave && styles.screen]}>
      <Text style={styles.text} accessibilityRole="alert">
        {text}
      </Text>
      <View style={styles.actions}>
        {onLeave ? <Button variant="link" small label="Назад" onPress={onLeave} /> : null}
        <Button variant="link" small label="Повторить" onPress={onRetry} />
      </View>
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  container: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    justifyContent: 'center',
    columnGap: 12,
    padding: 12,
  },
  screen: {
    flex: 1,
    flexDirection: 'column',
    flexWrap: 'nowrap',
    gap: 20,
    backgroundColor: colors.background,
  },
  text: { color: colors.textSecondary, fontSize: 14, textAlign: 'center' },
  actions: { flexDirection: 'row', gap: 28 },
}));
