/*
 * Turns the updater's state into what the prompt says and does: the main button, the size, the
 * note, the status line and the bar. These are pure functions that keep nothing between calls, so
 * the same state gives the same prompt.
 */
import { type DownloadProgress, formatFileSizeMb, isDownloadBusy } from '../progress';
import type { UpdaterState } from '../updater';
import { getCachedVersion, withSize } from './updateTexts';

interface PromptAction {
  label: string;
  operation: 'startOtaUpdate' | 'startUpdateDownload' | 'installUpdate' | 'openInstallSettings';
}

/** Of what the main button downloads. A reload has no size to tell. */
export function getUpdateSize({ installedInfo, updateInfo, updateMode }: UpdaterState): number | undefined {
  // Android downloads in both modes: with sizes of 2 and 30 MiB, `ota` gives the 2 of the bundle
  // and any other mode the 30 of the package.
  if (installedInfo.platform === 'android') return updateMode === 'ota' ? updateInfo?.otaSize : updateInfo?.apkSize;
  if (updateMode === 'ota') return undefined;
  return installedInfo.isPortable ? updateInfo?.exeSize : updateInfo?.setupSize;
}

export function choosePromptAction(state: UpdaterState): PromptAction {
  const size = getUpdateSize(state);
  const label = formatFileSizeMb(size) ? withSize('Обновить', size) : 'Обновить сейчас';
  const step = state.downloadProgress.state;

  // The order decides. An interface update ignores the steps of an installer, and a missing
  // permission or a running installation goes before the offer to install. A package that is
  // already cached changes only the label: it still goes through `startUpdateDownload`.
  if (state.updateMode === 'ota') return { label, operation: 'startOtaUpdate' };
  if (step === 'permission_required') return { label: 'Разрешить установку', operation: 'openInstallSettings' };
  if (step === 'installing') return { label: 'Запуск установки...', operation: 'installUpdate' };
  if (state.canInstallUpdate) return { label: 'Установить и перезапустить', operation: 'installUpdate' };
  return {
    label: state.hasReadyCachedUpdate ? `Установить v${getCachedVersion(state)}` : label,
    operation: 'startUpdateDownload',
  };
}

export function getPromptNote({ installedInfo, updateMode }: UpdaterState): string {
  if (updateMode !== 'ota') return 'Рекомендуем обновиться для стабильной связи, безопасности и новых функций.';
  return installedInfo.platform === 'android'
    ? 'Быстрое обновление внутри приложения — переустановка APK не требуется.'
    : 'Обновление применится мгновенно — установщик скачивать не нужно.';
}

/** The line above the progress bar; null where no bar is shown. */
export function getPromptStatus({ downloadProgress, canInstallUpdate }: UpdaterState): string | null {
  switch (downloadProgress.state) {
    case 'downloading':
      return `Загрузка ${downloadProgress.percent}%`;
    case 'verifying':
      return 'Проверка контрольной суммы...';
    case 'ready':
      // A file that the page saved for another device is not this update.
      return canInstallUpdate ? 'Обновление готово к установке' : null;
    case 'permission_required':
      return 'Требуется разрешение на установку APK';
    default:
      return null;
  }
}

/** A shell may report no percent at all. */
export function getPromptPercent(progress: DownloadProgress): number {
  // Zero counts as unreported too. A busy step then gets a short bar of 8, any other a full one; a
  // reported 50 stays 50.
  return progress.percent || (isDownloadBusy(progress) ? 8 : 100);
}
