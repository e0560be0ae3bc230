/*
 * Draws the section on the app's version: a check button, the installed version, a card for the
 * release on the server and a notice. The parts read the updater's state for themselves, so few
 * props are handed down, and their actions go back to the updater. Inside the card a running
 * download takes the place of the finished files and the offers. Clicks on the version badge go
 * through a hook that holds `onOpenDevActivation`.
 */
import { FolderOpen, RefreshCw } from 'lucide-react';
import { useVersionTaps, VersionBadge } from '../../settings/account/VersionBadge';
import type { InstalledClientInfo } from '../../settings/updates/installedClient';
import { isDownloadBusy } from '../../settings/updates/progress';
import { DownloadMeter } from '../../settings/updates/screens/DownloadMeter';
import { UpdateBadge } from '../../settings/updates/screens/UpdateBadge';
import { describeBytes, describePace } from '../../settings/updates/screens/updateTexts';
import { useUpdater, useUpdaterState } from '../../settings/updates/screens/useUpdater';
import { Button } from '../../widgets/kit/Button';
import { ErrorLine } from '../../widgets/kit/ErrorLine';
import { IconButton } from '../../widgets/kit/IconButton';
import { SettingsGroup } from './SettingsRow';
import { UpdateOffers } from './UpdateOffers';
import css from './UpdateSettings.module.css';

export function UpdateSettings({ onOpenDevActivation }: { onOpenDevActivation: () => void }) {
  // The updater's methods go to `onClick` detached from their object, here and in the parts below,
  // so they must not depend on being called as `updater.method()`.
  const updater = useUpdater();
  const { installedInfo, updateInfo, offeredVersion, hasAppUpdate, checkingUpdate, updateNotice, downloadProgress } =
    useUpdaterState();
  const onVersionBadgeClick = useVersionTaps(onOpenDevActivation);
  // A failed download is the notice too, and the card shows it already.
  const notice = updateInfo && updateNotice === downloadProgress.error ? null : updateNotice;

  // The notice is dropped only if there is a card to show it. With 'Ошибка сервера HTTP 404' as
  // both notice and download error, the card has the text and `notice` is null; without
  // `updateInfo` there is no card, so the notice stays. An empty `offeredVersion` falls back to
  // the installed version.
  return (
    <SettingsGroup heading="Версия и обновления приложения">
      <div className={css.contents}>
        <div className={css.line}>
          <Button size="small" icon={RefreshCw} busy={checkingUpdate} onClick={updater.checkForUpdate}>
            Проверить обновление
          </Button>
          {hasAppUpdate && <UpdateBadge mode="native" />}
          <VersionBadge
            className={css.version}
            title={`Версия приложения v${installedInfo.version}`}
            onClick={onVersionBadgeClick}
          >
            v{installedInfo.version}
          </VersionBadge>
        </div>
        {updateInfo && <Release version={offeredVersion || installedInfo.version} />}
        {notice && <ErrorLine>{notice}</ErrorLine>}
      </div>
    </SettingsGroup>
  );
}

/**
 * Mounted only once `updateInfo` is there. A failed download shows its own error, or the general
 * text if `error` is null or undefined.
 */
function Release({ version }: { version: string }) {
  const { installedInfo, updateMode, downloadProgress: progress } = useUpdaterState();
  return (
    <div className={css.release}>
      <div className={css.line}>
        <span className={css.words}>
          <b>Версия на сервере v{version}</b>
          <small>
            Текущая: v{installedInfo.version} ({nameEdition(installedInfo)})
          </small>
        </span>
        <UpdateBadge mode={updateMode} />
      </div>
      {progress.state === 'error' && <ErrorLine>{progress.error ?? 'Не удалось скачать обновление'}</ErrorLine>}
      {isDownloadBusy(progress) ? (
        <RunningDownload />
      ) : (
        <>
          <FinishedDownloads />
          <UpdateOffers />
        </>
      )}
    </div>
  );
}

/**
 * The portable flag counts only on the desktop; another platform is named 'Веб' whatever the flag
 * says.
 */
function nameEdition({ platform, isPortable }: InstalledClientInfo): string {
  if (platform !== 'desktop') return 'Веб';
  return isPortable ? 'Portable' : 'ПК';
}

function RunningDownload() {
  const updater = useUpdater();
  const { downloadProgress: progress } = useUpdaterState();
  // During 'verifying' the pace is left out; the other busy states read as loading with a pace.
  // The cancel button stays in both cases.
  const status = progress.state === 'verifying' ? 'Проверка файла…' : `Загрузка… ${describePace(progress)}`;
  return (
    <div className={css.download}>
      <DownloadMeter status={status} detail={describeBytes(progress)} percent={progress.percent} />
      <Button size="small" onClick={updater.cancelUpdateDownload}>
        Отменить
      </Button>
    </div>
  );
}

/**
 * The two messages are independent, and with neither flag set nothing is drawn. Installing and
 * opening the folder need the desktop platform as well as a file that is ready. The offers follow
 * below in any case, so another kind can still be downloaded.
 */
function FinishedDownloads() {
  const updater = useUpdater();
  const { installedInfo, canInstallUpdate, isSavedByPage, activeFileName } = useUpdaterState();
  return (
    <>
      {isSavedByPage && <p className={css.saved}>Файл {activeFileName} сохранён в Загрузки</p>}
      {canInstallUpdate && installedInfo.platform === 'desktop' && (
        <>
          <p className={css.saved}>Обновление скачано прямо в папку Загрузки</p>
          <div className={css.line}>
            <Button look="primary" onClick={updater.installUpdate}>
              Установить и перезапустить
            </Button>
            <IconButton
              icon={FolderOpen}
              look="raised"
              label="Открыть в папке Загрузки"
              onClick={updater.showUpdateInFolder}
            />
          </div>
        </>
      )}
    </>
  );
}
