import { Component, type ReactNode } from 'react';
import css from './MessageBoundary.module.css';

interface MessageBoundaryProps {
  /** The record that is drawn: a changed one gets another try. */
  message: object;
  children: ReactNode;
}

interface BoundaryState {
  message: object;
  isBroken: boolean;
}

/** Around every single message: one that cannot be drawn never takes the whole chat with it. */
export class MessageBoundary extends Component<MessageBoundaryProps, BoundaryState> {
  override state: BoundaryState = { message: this.props.message, isBroken: false };

  static getDerivedStateFromProps({ message }: MessageBoundaryProps, state: BoundaryState): BoundaryState | null {
    return message === state.message ? null : { message, isBroken: false };
  }

  static getDerivedStateFromError(): Partial<BoundaryState> {
    return { isBroken: true };
  }

  override render() {
    return this.state.isBroken ? <p className={css.broken}>Не удалось показать сообщение</p> : this.props.children;
  }
}
