import { createStore, type StoreApi } from 'zustand/vanilla';
import type { StickerImportJob, TelegramImportStatus } from '../../../protocol/stickers';
import { ServerRefusal } from '../../core/failure';
import { perSession } from '../../core/session/perSession';
import type { Session } from '../../core/session/session';
import type { StudioFrame } from './studioFrame';
import { DEFAULT_IMPORT_TITLE } from './uploads';

const POLL_MS = 650;

interface ImportState {
  status: TelegramImportStatus | null;
  packInput: string;
  customName: string;
  isPublic: boolean;
  botToken: string;
  wantsOwnToken: boolean;
  manualName: string;
  starting: boolean;
  job: StickerImportJob | null;
}

export type ImportStore = StoreApi<ImportState>;

const createImportStore = (): ImportStore =>
  createStore<ImportState>(() => ({
    status: null,
    packInput: '',
    customName: '',
    isPublic: false,
    botToken: '',
    wantsOwnToken: false,
    manualName: DEFAULT_IMPORT_TITLE,
    starting: false,
    job: null,
  }));

const currentImportOf = perSession((session) => {
  const current = { store: createImportStore() };
  session.registerAbility({
    onEnd: () => {
      // Not emptied: late answers still change the store of whoever has signed out.
      current.store = createImportStore();
    },
  });
  return current;
});

/** Lives as long as the sign-in: the server's job outlasts the studio, and the next visit follows it to its end. */
export const importStoreOf = (session: Session): ImportStore => currentImportOf(session).store;

/** The import form, and the server's job that it starts. */
export function createPackImport(frame: StudioFrame, store: ImportStore) {
  const { client } = frame;
  /** The job that the button has cancelled ends without a notice, whichever answer tells of its end first. */
  let cancelledJobId: string | null = null;

  function runningJob(): StickerImportJob | null {
    const { job } = store.getState();
    return job?.status === 'running' ? job : null;
  }

  async function startServerStickerImport(): Promise<void> {
    const { packInput, customName, isPublic, botToken, starting } = store.getState();
    if (!packInput.trim() || starting || runningJob()) return;
    frame.clearBanners();
    store.setState({ starting: true });
    try {
      const job = await client.startTelegramStickerImport({ packInput, customName, isPublic, botToken });
      store.setState({ job, botToken: '' });
      if (job.status !== 'running') void finish(job);
    } catch (error) {
      frame.showFailure(error, 'Не удалось начать импорт из Telegram');
    }
    store.setState({ starting: false });
  }

  /** Requests overlap: an answer counts only while its job runs, and never takes the count back. */
  function receive(job: StickerImportJob): void {
    const known = runningJob();
    if (known?.id !== job.id || (job.status === 'running' && job.current < known.current)) return;
    store.setState({ job });
    if (job.status !== 'running') void finish(job);
  }

  async function finish({ id, status, imported, skipped, title, packIds, error }: StickerImportJob): Promise<void> {
    if (status === 'done' || imported > 0) await frame.reloadStudioPacks(packIds[0]);
    if (status === 'cancelled' && id === cancelledJobId) return;
    if (status === 'done' || (status === 'cancelled' && imported > 0)) {
      store.setState({ packInput: '', customName: '' });
      frame.showImported(
        `Импортировано ${imported} стикеров в «${title}»${skipped > 0 ? ` (пропущено: ${skipped})` : ''}`,
      );
    } else if (error || status === 'error') frame.showError(error || 'Не удалось импортировать стикерпак');
  }

  async function poll(): Promise<void> {
    const job = runningJob();
    if (!job) return;
    try {
      receive(await client.pollTelegramImportJob(job.id));
    } catch (error) {
      // A server that has restarted knows the job no more. Any other failure is retried by the next tick.
      if (!(error instanceof ServerRefusal) || error.status !== 404) return;
      receive({ ...job, status: 'error', error: 'Импорт прерван на сервере. Запустите его ещё раз.' });
    }
  }

  async function cancel(): Promise<void> {
    const job = runningJob();
    if (!job) return;
    cancelledJobId = job.id;
    // After a failure the job goes on counting, and the button stays for another try.
    await client.cancelTelegramImportJob(job.id).then(receive, () => undefined);
  }

  function loadStatus(): void {
    client.fetchTelegramImportStatus().then(
      (status) => store.setState({ status }),
      () => undefined,
    );
  }

  /** Returns what closes it. */
  function open(): () => void {
    loadStatus();
    const timer = setInterval(poll, POLL_MS);
    const unsubscribe = frame.store.subscribe((now, before) => now.tab !== before.tab && loadStatus());
    return () => {
      clearInterval(timer);
      unsubscribe();
      store.setState({ job: runningJob(), botToken: '' });
    };
  }

  return { store, startServerStickerImport, cancel, open };
}
