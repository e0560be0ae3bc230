/*
 * Turns the updater's state into one main button and a short list of plain alternatives. In 'ota'
 * mode the main button updates in place; otherwise it downloads the kind of file that fits the
 * installed client. The helpers at the end compute the kind, the label and the alternatives from
 * the state alone.
 */
import { Download, RefreshCw } from 'lucide-react';
import { canDownload } from '../../settings/updates/releaseFiles';
import { withSize } from '../../settings/updates/screens/updateTexts';
import { useUpdater, useUpdaterState } from '../../settings/updates/screens/useUpdater';
import type { DownloadKind, UpdaterState } from '../../settings/updates/updater';
import { Button } from '../../widgets/kit/Button';
import css from './UpdateSettings.module.css';

/** The main way to update this client, and the other files of the release. */
export function UpdateOffers() {
  const updater = useUpdater();
  const state = useUpdaterState();
  // Takes the kind and returns the click handler, so calling it during rendering starts nothing.
  const download = (kind: DownloadKind) => () => updater.startUpdateDownload({ kind });

  // Outside 'ota' mode the main button is 'primary' only if there is an update and none is ready
  // to install. Once one is ready it drops to 'raised' and leaves the emphasis to the install
  // button.
  return (
    <div className={css.line}>
      {state.updateMode === 'ota' ? (
        <Button look="primary" icon={RefreshCw} data-qel-settings-ota-btn="true" onClick={updater.startOtaUpdate}>
          Обновить без переустановки
        </Button>
      ) : (
        <Button
          look={state.hasAppUpdate && !state.canInstallUpdate ? 'primary' : 'raised'}
          icon={Download}
          disabled={!canDownload(state, getOwnKind(state))}
          onClick={download(getOwnKind(state))}
        >
          {getDownloadLabel(state)}
        </Button>
      )}
      {listAlternatives(state).map(({ kind, label }) => (
        <Button key={kind} look="plain" size="small" disabled={!canDownload(state, kind)} onClick={download(kind)}>
          {label}
        </Button>
      ))}
    </div>
  );
}

/**
 * A browser that is not marked portable gets 'setup' too.
 */
function getOwnKind({ installedInfo }: UpdaterState): DownloadKind {
  return installedInfo.isPortable ? 'portable' : 'setup';
}

/** Only the desktop shell can need a new package: a browser is either current or reloads. */
function getDownloadLabel({ hasAppUpdate, installedInfo, updateInfo }: UpdaterState): string {
  if (!hasAppUpdate) return 'Переустановить текущую версию';
  // Each label carries the size of the file it names, for example 'Скачать QEL.exe (80.0 МБ)' for
  // a portable client.
  return installedInfo.isPortable
    ? withSize('Скачать QEL.exe', updateInfo?.exeSize)
    : withSize('Скачать обновление', updateInfo?.setupSize);
}

function listAlternatives(state: UpdaterState): { kind: DownloadKind; label: string }[] {
  const { platform, isPortable } = state.installedInfo;
  // This test comes first because in 'ota' mode the main button downloads nothing, so the client's
  // own kind belongs here. The cases below leave that kind out, since the main button already
  // offers it.
  if (state.updateMode === 'ota') return [{ kind: getOwnKind(state), label: 'Или скачать установщик вручную' }];
  if (isPortable) return [{ kind: 'setup', label: 'Или скачать установщик QEL_Setup.exe' }];
  if (platform === 'desktop') return [{ kind: 'portable', label: 'Или скачать портативную QEL.exe' }];
  // What remains is a browser without 'ota': its main button offers 'setup', so the other two
  // kinds are listed.
  return [
    { kind: 'portable', label: 'Portable (.exe)' },
    { kind: 'apk', label: 'Android (.apk)' },
  ];
}
