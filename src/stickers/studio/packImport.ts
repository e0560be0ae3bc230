import { createStore } from 'zustand/vanilla';
import type { StickerImportJob, TelegramImportStatus } from '../../../protocol/stickers';
import { ServerRefusal } from '../../core/failure';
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

/** The import form, and the server's job that it starts. The next visit of the studio follows the job to its end. */
export function createPackImport(frame: StudioFrame) {
  const { client } = frame;
  const store = createStore<ImportState>(() => ({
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
  /** The job that the button has cancelled ends without a notice, whichever answer tells of its end first. */
  let cancelledJobId: string | null = null;
  /** Whether the person still waits for the job where they have started it. */
  let isSameTab = () => false;

  function runningJob(): StickerImportJob | null {
    const { job } = store.getState();
    return job?.status === 'running' ? job : null;
  }

  async function startServerStickerImport(): Promise<void> {
    const { packInput, customName, isPublic, botToken, starting } = store.getState();
    if (!packInput.trim() || starting || runningJob()) return;
    isSameTab = frame.markTab();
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
    const isCancelledHere = status === 'cancelled' && id === cancelledJobId;
    const isImported = !isCancelledHere && (status === 'done' || (status === 'cancelled' && imported > 0));
    // Before the wait: the next link may be typed during it.
    if (isImported) store.setState({ packInput: '', customName: '' });
    if (status === 'done' || imported > 0) await frame.reloadStudioPacks(packIds[0]);
    if (isCancelledHere) return;
    if (isImported) {
      const rest = skipped > 0 ? ` (пропущено: ${skipped})` : '';
      frame.showImported(`Импортировано ${imported} стикеров в «${title}»${rest}`, isSameTab());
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

  /** What the server has got already doesn't count. */
  function hasUnsentText(): boolean {
    const { packInput, customName } = store.getState();
    return !runningJob() && packInput + customName !== '';
  }

  return { store, startServerStickerImport, cancel, hasUnsentText, open };
}
