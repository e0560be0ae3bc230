import { describeError, isAbortError } from '../core/failure';
import type { Session } from '../core/session/session';
import { type NoticeTone } from '../widgets/notices/notices';
import type { ChatPolicy } from './policy';

/** What conversations do outside of their own screen. */
export interface DeviceActions {
  /** Answers where the file went. */
  saveFile(url: string, fileName: string): Promise<string>;
  copyText(text: string): Promise<boolean>;
  showNotice(text: string, tone: NoticeTone): void;
}

/** What the parts of a conversation share. */
export interface ChatContext {
  session: Session;
  device: DeviceActions;
  getPolicy(): ChatPolicy;
  /** No text, no notice. */
  tell(text: string | undefined, tone?: NoticeTone): void;
  /** Says what went wrong, in the error's words if it has any for people. Cancelling is no error. */
  tellFailure(error: unknown, fallback: string | undefined): void;
}

/** What was missed while the connection was gone has to be asked for. */
export function onReconnect({ store }: Session, run: () => void): () => void {
  return store.subscribe((now, before) => {
    if (now.connected && !before.connected) run();
  });
}

export function createContext(parts: Pick<ChatContext, 'session' | 'device' | 'getPolicy'>): ChatContext {
  const { showNotice } = parts.device;
  return {
    ...parts,
    tell: (text, tone = 'info') => text && showNotice(text, tone),
    tellFailure: (error, fallback) => {
      if (fallback !== undefined && !isAbortError(error)) showNotice(describeError(error, fallback), 'error');
    },
  };
}
