import { Component, type ReactNode } from 'react';

interface ErrorBoundaryProps {
  /** What stands there instead. `again` tries once more. */
  fallback: (again: () => void) => ReactNode;
  children: ReactNode;
}

/** Keeps a broken piece from taking the screen around it along. */
export class ErrorBoundary extends Component<ErrorBoundaryProps, { isBroken: boolean }> {
  override state = { isBroken: false };

  static getDerivedStateFromError() {
    return { isBroken: true };
  }

  override render() {
    if (!this.state.isBroken) return this.props.children;
    return this.props.fallback(() => this.setState({ isBroken: false }));
  }
}
