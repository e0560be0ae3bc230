/*
 * Shows the installed version and the one on the server, and below them the single step the update
 * has reached. The parts pass no state to each other: each reads the shared updater state through
 * hooks. A button only calls the updater, and the state that changes as a result selects the next
 * step.
 */
import { Download, RefreshCw } from 'lucide-react';
import { VersionBadge } from '../../settings/account/VersionBadge';
import { isDownloadBusy } from '../../settings/updates/progress';
import { canDownload } from '../../settings/updates/releaseFiles';
import { DownloadMeter } from '../../settings/updates/screens/DownloadMeter';
import { UpdateBadge } from '../../settings/updates/screens/UpdateBadge';
import { describeBytes, describePace, getCachedVersion, withSize } from '../../settings/updates/screens/updateTexts';
import { useUpdater, useUpdaterState } from '../../settings/updates/screens/useUpdater';
import type { UpdaterState } from '../../settings/updates/updater';
import { Button } from '../../widgets/kit/Button';
import { ErrorLine } from '../../widgets/kit/ErrorLine';
import { PrimaryBtn } from '../../widgets/kit/PrimaryBtn';
import { Spinner } from '../../widgets/kit/Spinner';
import { Sheet } from '../../widgets/panels/Sheet';
import css from './AppUpdateSheet.module.css';

interface AppUpdateSheetProps {
  onVersionTap: () => void;
  onClose: () => void;
}

export function AppUpdateSheet({ onVersionTap, onClose }: AppUpdateSheetProps) {
  const { installedInfo, updateInfo, offeredVersion, updateMode, checkingUpdate } = useUpdaterState();
  // The size belongs to what would be fetched: that of the interface update in `ota` mode,
  // otherwise that of the package. An unknown or zero `otaSize` falls back to `apkSize` too.
  const size = (updateMode === 'ota' && updateInfo?.otaSize) || updateInfo?.apkSize;

  return (
    <Sheet open onClose={onClose} title="Обновление QEL">
      <div className={css.contents}>
        {checkingUpdate && (
          <p role="status" className={css.checking}>
            <Spinner size={16} />
            Проверка обновлений на сервере…
          </p>
        )}
        <div className={css.versions}>
          <div>
            <b>{withSize(`На сервере: v${offeredVersion || installedInfo.version}`, size)}</b>
            <small>
              Установлена:{' '}
              <VersionBadge className={css.installed} onClick={onVersionTap}>
                v{installedInfo.version}
              </VersionBadge>
              {installedInfo.versionCode ? ` (build ${installedInfo.versionCode})` : ''}
            </small>
          </div>
          <UpdateBadge mode={updateMode} />
        </div>
        <CurrentStep />
      </div>
    </Sheet>
  );
}

/**
 * Picks one step, and the order decides. A busy download comes first on every platform; waiting
 * for permission and for the installer exist on Android only. Everything else, an error included,
 * ends at the offers, so that the user can try again.
 */
function CurrentStep() {
  const { installedInfo, downloadProgress: progress, activeFileName } = useUpdaterState();
  const isAndroid = installedInfo.platform === 'android';

  if (isDownloadBusy(progress)) return <RunningDownload />;
  if (isAndroid && progress.state === 'permission_required') return <MissingPermission />;
  if (isAndroid && progress.state === 'installing') return <OpenInstaller />;
  // Off Android a finished download is just a file on the device, so its name is shown. On Android
  // the label of the package button tells of a cached file instead.
  return (
    <>
      {progress.state === 'error' && progress.error && <ErrorLine>{progress.error}</ErrorLine>}
      <Offers />
      {!isAndroid && progress.state === 'ready' && (
        <p className={css.saved}>Файл {activeFileName} сохранён на устройство</p>
      )}
    </>
  );
}

/**
 * Shown while `isDownloadBusy` holds, which covers the check of the file as well as the transfer.
 * Cancelling is offered only when the updater allows it: in the tests a package download has the
 * button, an interface update has not.
 */
function RunningDownload() {
  const updater = useUpdater();
  const { downloadProgress: progress, canCancelDownload } = useUpdaterState();
  const status =
    progress.state === 'verifying' ? 'Проверка файла обновления…' : `Скачивание… ${describePace(progress)}`;
  return (
    <>
      <div className={css.meter}>
        <DownloadMeter status={status} detail={describeBytes(progress)} percent={progress.percent} />
      </div>
      {canCancelDownload && <Button onClick={updater.cancelUpdateDownload}>Отменить загрузку</Button>}
    </>
  );
}

/**
 * The package is already here, but Android does not let the app install it yet. The second button
 * tries the installation by hand, for when the permission was given and nothing has happened. The
 * updater's functions are passed on detached, so they must work without `this`.
 */
function MissingPermission() {
  const updater = useUpdater();
  return (
    <>
      <p className={css.note}>
        Обновление загружено! Разрешите приложению <b>QEL</b> установку из этого источника в настройках Android, затем
        вернитесь в приложение — установка продолжится автоматически.
      </p>
      <PrimaryBtn onClick={updater.openInstallSettings}>Разрешить установку для QEL</PrimaryBtn>
      <Button onClick={updater.installUpdate}>Попробовать установить сейчас</Button>
    </>
  );
}

/**
 * The system installer is a screen outside the app and can be dismissed. The first button
 * therefore opens it again with the file at hand, and the second fetches the file anew.
 */
function OpenInstaller() {
  const updater = useUpdater();
  return (
    <>
      <p className={css.note}>Открыт системный установщик Android. Подтвердите обновление поверх текущей версии.</p>
      <PrimaryBtn onClick={updater.installUpdate}>Установить скачанный APK</PrimaryBtn>
      <Button onClick={() => updater.startUpdateDownload({ forceDownload: true })}>Скачать заново</Button>
    </>
  );
}

function Offers() {
  const updater = useUpdater();
  const state = useUpdaterState();
  const isAndroid = state.installedInfo.platform === 'android';
  // Asks for the package explicitly, because the button is also offered in `ota` mode, beside the
  // lighter update.
  const downloadPackage = () => updater.startUpdateDownload({ forceNativeApk: true });

  // Outside `ota` mode there is one button, even when nothing new exists: it then serves to
  // reinstall and looks less prominent. `canDownload` decides whether it can be pressed.
  if (state.updateMode !== 'ota') {
    return (
      <Button
        look={state.hasAppUpdate ? 'primary' : 'raised'}
        icon={Download}
        disabled={!canDownload(state, 'apk')}
        onClick={downloadPackage}
      >
        {isAndroid ? getPackageLabel(state) : 'Скачать APK внутри приложения'}
      </Button>
    );
  }
  // The interface update comes first as the smaller download, 2.0 against 30.0 MB in the tests.
  // The full package beside it is offered on Android only.
  return (
    <>
      <PrimaryBtn icon={RefreshCw} data-qel-profile-ota-btn="true" onClick={updater.startOtaUpdate}>
        {isAndroid ? withSize('Обновить без переустановки', state.updateInfo?.otaSize) : 'Обновить интерфейс сейчас'}
      </PrimaryBtn>
      {isAndroid && (
        <Button disabled={!canDownload(state, 'apk')} onClick={downloadPackage}>
          {withSize('Скачать полный APK', state.updateInfo?.apkSize)}
        </Button>
      )}
    </>
  );
}

/**
 * A cached package goes before an offered one, as it needs no download: with beta 27 cached the
 * label is «Установить скачанную v2.0 beta 27». Only the words differ; a press calls
 * `downloadPackage` in all three cases.
 */
function getPackageLabel(state: UpdaterState): string {
  if (state.hasReadyCachedUpdate) return `Установить скачанную v${getCachedVersion(state)}`;
  if (state.hasAppUpdate) return `Скачать и установить v${state.updateInfo?.version ?? ''}`;
  return 'Скачать и переустановить APK';
}
