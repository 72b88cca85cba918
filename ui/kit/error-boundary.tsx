/*
 * Catches errors that React meets while drawing the children and draws something else in their
 * place. Both boundaries share one class, which holds the failed flag and hands out a `retry` that
 * clears it. Around a screen the error is logged and the children can be tried again; at the root
 * the whole page is reloaded. Errors in event handlers or in later asynchronous work do not arrive
 * here.
 */
import { Component, type ErrorInfo, type ReactNode } from 'react';
import { Button } from './controls.tsx';
import { EmptyState } from './empty-state.tsx';

interface CatcherProps {
  /** What stands in place of the failed children; `retry` draws them again. */
  instead: (retry: () => void) => ReactNode;
  onCatch?: (error: unknown, info: ErrorInfo) => void;
  children: ReactNode;
}

class Catcher extends Component<CatcherProps, { failed: boolean }> {
  override state = { failed: false };

  static getDerivedStateFromError() {
    return { failed: true };
  }

  override componentDidCatch(error: unknown, info: ErrorInfo) {
    this.props.onCatch?.(error, info);
  }

  override render() {
    const { instead, children } = this.props;
    // The failed children were unmounted, so a retry mounts them anew with fresh state. If they
    // throw again, the flag is set again and `instead` returns.
    return this.state.failed ? instead(() => this.setState({ failed: false })) : children;
  }
}

const log = (error: unknown, { componentStack }: ErrorInfo) =>
  console.error('ErrorBoundary caught:', error, componentStack);

/** Around each screen: when one fails, the others and the frame go on. */
export const ErrorBoundary = ({
  fallback,
  children,
}: {
  fallback?: ReactNode;
  children: ReactNode;
}) => {
  // Only undefined brings the standard message; a `fallback` of null shows nothing. A given
  // fallback gets no `retry`, so it stays until the boundary itself is mounted anew.
  const instead = (retry: () => void) =>
    fallback === undefined ? (
      <EmptyState
        alone
        title="Something went wrong"
        action={<Button onClick={retry}>Try again</Button>}
      >
        Please try again.
      </EmptyState>
    ) : (
      fallback
    );
  return (
    <Catcher instead={instead} onCatch={log}>
      {children}
    </Catcher>
  );
};

const RootFailure = () => (
  <EmptyState
    alone
    role="alert"
    title="Could not open your projects"
    action={
      <Button kind="primary" size="large" onClick={() => location.reload()}>
        Retry
      </Button>
    }
  >
    Check the available disk space, then try again. Your saved files have been kept.
  </EmptyState>
);

export const RootErrorBoundary = ({ children }: { children: ReactNode }) => (
  <Catcher instead={() => <RootFailure />}>{children}</Catcher>
);
