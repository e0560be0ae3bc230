import type { Clock } from '../../core/platform';
import type { RunningWork } from '../../core/runningWork';
import type { ServerAccess } from '../../core/server/serverAccess';
import type { NoticeTone } from '../../widgets/notices/notices';
import type { UpdatePolicy } from './updatePolicy';
import type { UpdaterState } from './updater';
import type { UpdateFacts, UpdateTask } from './updateState';

/** Not the recording of a call: the warning about the call comes first. */
export type UpdateLoss = Extract<RunningWork, 'call' | 'unsent'>;

/** What the updater needs from the page. It finds the shells by itself. */
export interface UpdaterEnvironment {
  server: Pick<ServerAccess, 'fetch' | 'resolveUrl'>;
  clock: Clock;
  /** Asked each time: the layout may change. */
  getPolicy(): UpdatePolicy;
  getUserId(): string | null;
  /** All three return the unsubscribe. */
  onUserChange(listener: () => void): () => void;
  onWindowFocus(listener: () => void): () => void;
  /** A part of the interface that is loaded on demand could not be fetched. */
  onMissingCode(listener: () => void): () => void;
  getRunningWork(): UpdateLoss | null;
  showToast(text: string, tone: NoticeTone): void;
  saveFile(file: Blob, fileName: string): void;
  reloadPage(): void;
}

/** What the parts of the updater share. */
export interface UpdaterContext extends UpdaterEnvironment {
  getState(): UpdaterState & UpdateFacts;
  change(facts: Partial<UpdateFacts>): void;
  /** Shows a failure in the layout's way. */
  showFailure(of: UpdateTask, text: string): void;
  /** The task is tried again, or has succeeded. */
  forgetFailure(of: UpdateTask): void;
  /** Ends the download with a failure. */
  failDownload(text: string): void;
}
