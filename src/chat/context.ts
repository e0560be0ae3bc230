import { describeError, type FailureTexts, isAbortError } from '../core/failure';
import type { Session } from '../core/session/session';
import type { NoticeTone } from '../widgets/notices/notices';
import type { ChatPolicy } from './policy';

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
  /** Says what went wrong. Does nothing after cancelling, or where the policy has no text. */
  showFailure(error: unknown, fallback: FailureTexts | undefined): void;
}

export function createChatContext(parts: Pick<ChatContext, 'session' | 'device' | 'getPolicy'>): ChatContext {
  const { showNotice } = parts.device;
  return {
    ...parts,
    showNotice: (text, tone = 'info') => {
      if (text) showNotice(text, tone);
    },
    showFailure: (error, fallback) => {
      if (fallback !== undefined && !isAbortError(error)) showNotice(describeError(error, fallback), 'error');
    },
  };
}

/** Events sent while the connection was down are lost, so `refetch` runs when it is back. Returns the unsubscribe. */
export function onReconnect({ store }: Session, refetch: () => void): () => void {
  return store.subscribe((now, before) => {
    if (now.connected && !before.connected) refetch();
  });
}
