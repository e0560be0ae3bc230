import { Component, type ReactNode } from 'react';

interface ErrorBoundaryProps {
  /** What stands there instead. */
  fallback: () => ReactNode;
  /** The record that is drawn: a changed one gets another try. */
  subject?: unknown;
  children: ReactNode;
}

interface BoundaryState {
  subject: unknown;
  isBroken: boolean;
}

/** Keeps a broken piece from taking the screen around it along. */
export class ErrorBoundary extends Component<ErrorBoundaryProps, BoundaryState> {
  override state: BoundaryState = { subject: this.props.subject, isBroken: false };

  static getDerivedStateFromProps({ subject }: ErrorBoundaryProps, state: BoundaryState): BoundaryState | null {
    return subject === state.subject ? null : { subject, isBroken: false };
  }

  static getDerivedStateFromError(): Partial<BoundaryState> {
    return { isBroken: true };
  }

  override render() {
    return this.state.isBroken ? this.props.fallback() : this.props.children;
  }
}
