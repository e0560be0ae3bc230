/*
 * Draws the settings row for app updates from the shared updater state. The icon turns during a
 * check or a download, the chip names the next action, and the hint joins the installed version
 * with a status.
 */
import { RefreshCw } from 'lucide-react';
import { UpdateDot } from '../../settings/updates/screens/UpdateDot';
import { getCachedVersion } from '../../settings/updates/screens/updateTexts';
import { useUpdaterState } from '../../settings/updates/screens/useUpdater';
import type { UpdaterState } from '../../settings/updates/updater';
import { SettingRow } from './SettingRow';

export function AppUpdateRow({ isDev, onClick }: { isDev: boolean; onClick: () => void }) {
  const state = useUpdaterState();
  const { version, versionCode } = state.installedInfo;
  // Only developers see the version code, and only if it is known and not zero.
  const code = isDev && versionCode ? ` (${versionCode})` : '';
  const updateLabel = state.hasReadyCachedUpdate ? 'Установить' : 'Обновить';

  return (
    <SettingRow
      icon={RefreshCw}
      spins={state.checkingUpdate || state.downloadProgress.state === 'downloading'}
      mark={<UpdateDot corner />}
      title="Обновление приложения"
      hint={`Версия QEL v${version}${code} • ${describeStatus(state)}`}
      chip={state.hasAppUpdate ? updateLabel : 'Проверить'}
      highlighted={state.hasAppUpdate}
      onClick={onClick}
    />
  );
}

/**
 * The first match wins, so the order matters. A running download hides everything else, and a
 * cached package is named before the offered version: at 50% the text is «Загрузка 50%», whatever
 * is on offer.
 */
function describeStatus(state: UpdaterState): string {
  if (state.downloadProgress.state === 'downloading') return `Загрузка ${state.downloadProgress.percent}%`;
  if (!state.hasAppUpdate) return 'Проверить обновления';
  if (state.hasReadyCachedUpdate) return `Скачана v${getCachedVersion(state)}`;
  return `Доступна v${state.offeredVersion}`;
}
