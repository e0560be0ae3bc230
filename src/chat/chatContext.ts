import { describeError, type FailureTexts, isAbortError } from '../core/failure';
import { describeUnsent } from '../core/session/messages/unsentMessages';
import type { Session } from '../core/session/session';
import { findRoom } from '../core/session/sessionState';
import type { NoticeTone } from '../widgets/notices/notices';
import type { ChatPolicy } from './chatPolicy';

/** What conversations do outside of their own screen. */
export interface DeviceActions {
  /** Returns the sentence that says where the file went. */
  saveFile(url: string, fileName: string): Promise<string>;
  copyText(text: string): Promise<boolean>;
  showNotice(text: string, tone: NoticeTone): void;
}

/** What the parts of a conversation share. */
export interface ChatContext {
  session: Session;
  device: DeviceActions;
  getPolicy(): ChatPolicy;
  /** Does nothing where the policy has no text. */
  showNotice(text: string | undefined, tone?: NoticeTone): void;
  /** The same for what was sent, unless something still waits: then a banner says that it is still to go. */
  showSent(text: string | undefined): void;
  /**
   * Says what went wrong. Does nothing after cancelling, or where the policy has no text. `roomId` is where the unsent
   * thing now waits: that room is named unless it is open.
   */
  showFailure(error: unknown, fallback: FailureTexts | undefined, roomId?: string): void;
}

export function createChatContext(parts: Pick<ChatContext, 'session' | 'device' | 'getPolicy'>): ChatContext {
  const { showNotice } = parts.device;
  return {
    ...parts,
    showNotice: (text, tone = 'info') => {
      if (text) showNotice(text, tone);
    },
    showSent: (text) => {
      const isThrough = parts.session.store.getState().unsentCount === 0;
      if (text && isThrough) showNotice(text, 'success');
    },
    showFailure: (error, fallback, roomId) => {
      if (fallback === undefined || isAbortError(error)) return;
      const state = parts.session.store.getState();
      const room = roomId && roomId !== state.open?.roomId ? findRoom(state, roomId) : undefined;
      const reason = describeError(error, fallback);
      if (room) parts.session.environment.showError(describeUnsent(room.displayName, reason));
      else showNotice(reason, 'error');
    },
  };
}
