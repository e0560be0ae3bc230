import { failureText, isAbortError } from '../core/failure';
import { ServerRefusal } from '../core/session/serverAccess';
import type { Session } from '../core/session/session';
import type { ChatPolicy } from './policy';

/** A sentence for the person, shown briefly by the layout. */
export interface ChatNotice {
  text: string;
  tone: 'info' | 'success' | 'error';
}

/** What conversations do outside of the app. */
export interface DeviceActions {
  /** Answers where the file went. */
  saveFile(url: string, fileName: string): Promise<string>;
  copyText(text: string): Promise<boolean>;
}

/** What the parts of a conversation share. */
export interface ChatContext {
  session: Session;
  device: DeviceActions;
  getPolicy(): ChatPolicy;
  /** No text, no notice. */
  tell(text: string | undefined, tone?: ChatNotice['tone']): void;
  /** Says what went wrong, in the error's words if it has any for people. Cancelling is no error. */
  tellFailure(error: unknown, fallback: string | undefined): void;
}

export function describeError(error: unknown, fallback: string): string {
  // "Ошибка сервера (500)" tells less than what could not be done.
  const isSilent = error instanceof ServerRefusal && !error.hasReason;
  return isSilent ? fallback : failureText(error, fallback);
}

/** What was missed while the connection was gone has to be asked for. */
export function onReconnect({ store }: Session, run: () => void): () => void {
  return store.subscribe((now, before) => {
    if (now.connected && !before.connected) run();
  });
}

export function createContext(
  parts: Pick<ChatContext, 'session' | 'device' | 'getPolicy'>,
  show: (notice: ChatNotice) => void,
): ChatContext {
  return {
    ...parts,
    tell: (text, tone = 'info') => text && show({ text, tone }),
    tellFailure: (error, fallback) => {
      if (fallback !== undefined && !isAbortError(error)) show({ text: describeError(error, fallback), tone: 'error' });
    },
  };
}
