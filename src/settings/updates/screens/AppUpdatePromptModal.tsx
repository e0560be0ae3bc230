/*
 * Renders the update prompt from the updater's state and sends each press back to the updater. The
 * state passes through the helpers of `promptContents`, which choose the main button's label and
 * operation, the status line and the percentage; nothing about the update is stored here. The only
 * local state is the wait in `LaterWhenStalled`, which gives a busy prompt a way out when its byte
 * count stands still.
 */
import { Download, RefreshCw, X } from 'lucide-react';
import { useEffect, useState } from 'react';
import { Button } from '../../../widgets/kit/Button';
import { ErrorLine } from '../../../widgets/kit/ErrorLine';
import { Icon } from '../../../widgets/kit/Icon';
import { IconButton } from '../../../widgets/kit/IconButton';
import { useBlockedDismissal } from '../../../widgets/overlays/useBlockedDismissal';
import { Overlay } from '../../../widgets/panels/Overlay';
import { Panel } from '../../../widgets/panels/Panel';
import { formatFileSizeMb, formatSpeedMb, isDownloadBusy } from '../progress';
import { DOWNLOAD_FAILED } from '../updatePolicy';
import css from './AppUpdatePromptModal.module.css';
import { DownloadMeter } from './DownloadMeter';
import { choosePromptAction, getPromptNote, getPromptPercent, getPromptStatus, getUpdateSize } from './promptContents';
import { UpdateBadge } from './UpdateBadge';
import { useUpdater, useUpdaterState } from './useUpdater';

const TITLE_ID = 'qel-update-prompt-title';
/**
 * Measured from the last change of the byte count, not from the start of the download.
 */
const STALLED_AFTER_MS = 15_000;

/** Offers the update that fits the platform, above every other dialog. Only its own buttons close it. */
export function AppUpdatePromptModal() {
  // The hooks that take hold of the app live in `OpenPrompt`, so they last only while the prompt
  // is shown.
  return useUpdaterState().showUpdatePrompt ? <OpenPrompt /> : null;
}

function OpenPrompt() {
  const updater = useUpdater();
  const state = useUpdaterState();
  useBlockedDismissal();

  const { downloadProgress: progress } = state;
  const isOta = state.updateMode === 'ota';
  const isBusy = isDownloadBusy(progress);
  const status = getPromptStatus(state);
  // Outside the downloading step a speed would be a leftover, so the meter gets an empty detail
  // and leaves it out.
  const speed = progress.state === 'downloading' ? formatSpeedMb(progress.speedBytesPerSec) : '';
  // The most specific text wins: the updater's notice, then the error of the download, then a
  // general sentence. That last one needs the `error` state, so a normal step gives `false` and no
  // line is drawn.
  const failure = state.updateNotice ?? progress.error ?? (progress.state === 'error' && DOWNLOAD_FAILED);
  // The operation is a method name that the click looks up on the updater, so label and effect are
  // always chosen together.
  const action = choosePromptAction(state);

  // While busy, the cross and the main pair are gone; what may remain is cancelling and the late
  // way out. Its key is the byte count: each change mounts a new instance and the 15 seconds begin
  // again. Installing doesn't count as busy, so there the main button is merely disabled and the
  // prompt can still be dismissed.
  return (
    <Overlay layer="prompt">
      <Panel className={css.prompt} aria-labelledby={TITLE_ID} data-qel-update-prompt-modal="true">
        <header className={css.head}>
          <span className={css.picture}>
            <Icon of={isOta ? RefreshCw : Download} />
          </span>
          {isOta && <UpdateBadge mode="ota" data-qel-update-ota-badge="true" />}
          {!isBusy && (
            <IconButton icon={X} label="Закрыть" className={css.close} onClick={updater.dismissUpdatePrompt} />
          )}
        </header>
        <div>
          <h2 id={TITLE_ID}>Доступно обновление QEL</h2>
          <p className={css.lead}>
            {isOta ? 'Готово быстрое обновление интерфейса' : 'Установлена устаревшая версия приложения'}
          </p>
        </div>
        <Versions />
        {status && <DownloadMeter status={status} detail={speed} percent={getPromptPercent(progress)} />}
        {failure && <ErrorLine>{failure}</ErrorLine>}
        {state.canCancelDownload && <Button onClick={updater.cancelUpdateDownload}>Отменить загрузку</Button>}
        {isBusy && <LaterWhenStalled key={progress.downloadedBytes} />}
        {!isBusy && (
          <div className={css.buttons}>
            <Button
              look="primary"
              icon={isOta && state.installedInfo.platform !== 'android' ? RefreshCw : Download}
              disabled={progress.state === 'installing'}
              data-qel-update-prompt-action="true"
              onClick={() => updater[action.operation]()}
            >
              {action.label}
            </Button>
            <Later />
          </div>
        )}
      </Panel>
    </Overlay>
  );
}

function Later() {
  return (
    <Button data-qel-update-prompt-dismiss="true" onClick={useUpdater().dismissUpdatePrompt}>
      Позже
    </Button>
  );
}

/** A bundle can't be cancelled, and a shell may hang: the prompt must not lock the app. A new `key` restarts the wait. */
function LaterWhenStalled() {
  const [isStalled, setIsStalled] = useState(false);
  useEffect(() => {
    const timer = setTimeout(() => setIsStalled(true), STALLED_AFTER_MS);
    // A new byte count unmounts this instance, and its timer must go with it.
    return () => clearTimeout(timer);
  }, []);
  return isStalled && <Later />;
}

function Versions() {
  const state = useUpdaterState();
  // Empty when the size is unknown or the update is a mere reload; then the version stands without
  // a bullet after it.
  const size = formatFileSizeMb(getUpdateSize(state));
  return (
    <div className={css.versions}>
      <dl>
        <div>
          <dt>Текущая версия</dt>
          <dd data-qel-update-current-version="true">v{state.installedInfo.version}</dd>
        </div>
        <div>
          <dt>Актуальная версия</dt>
          <dd className={css.newest} data-qel-update-remote-version="true">
            v{state.offeredVersion}
            {size && ` • ${size}`}
          </dd>
        </div>
      </dl>
      <p>{getPromptNote(state)}</p>
    </div>
  );
}
