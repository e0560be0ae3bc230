/*
 * Names the states in which update screens are tested and displayed, and builds gallery entries
 * from them. Each situation holds only what differs from the defaults of `standInUpdater`, which
 * turns it into a full updater. Tests look situations up by name; `inSituations` filters them by
 * pattern and wraps each in a button that opens the screen.
 */
import { type ComponentType, type ReactNode, useState } from 'react';
import { Button } from '../../../../widgets/kit/Button';
import type { Updater } from '../../updater';
import { UpdaterProvider } from '../useUpdater';
import { halfWay, type Situation, standInUpdater } from './standInUpdater';

/**
 * Shared by the download's progress and the failure, so that both tell of the same event.
 */
const error = 'Ошибка сервера HTTP 404';

/**
 * The part before the colon is the client, which lets a pattern pick one platform. `satisfies`
 * checks each entry yet keeps the exact names, from which `SituationName` is made. The interface
 * download on Android has to name its `downloader`, because the default for that client is the
 * shell.
 */
export const situations = {
  'Нет ответа сервера': { client: 'web', failure: { of: 'check', text: 'Не удалось связаться с сервером обновлений' } },
  'Браузер: актуально': { client: 'web', release: 'same' },
  'Браузер: файл сохранён': { client: 'web', release: 'same', progress: { state: 'ready' }, activeFileName: 'QEL.apk' },
  'Браузер: обновление': { client: 'web', release: 'ota' },
  'ПК: установщик': { client: 'desktop', release: 'native' },
  'ПК: портативная': { client: 'portable', release: 'native' },
  'ПК: загрузка': { client: 'desktop', release: 'native', progress: halfWay },
  'ПК: готово': { client: 'desktop', release: 'native', progress: { state: 'ready', percent: 100 } },
  'ПК: ошибка': {
    client: 'desktop',
    release: 'native',
    progress: { state: 'error', error },
    failure: { of: 'update', text: error },
  },
  'ПК: готово, но другой файл не скачан': {
    client: 'desktop',
    release: 'native',
    progress: { state: 'error', error },
    readyInstaller: 'QEL_Setup.exe',
  },
  'Android: проверка': { client: 'android', checkingUpdate: true },
  'Android: интерфейс': { client: 'android', release: 'ota' },
  'Android: загрузка интерфейса': { client: 'android', release: 'ota', progress: halfWay, downloader: 'bundle' },
  'Android: пакет': { client: 'android', release: 'native' },
  'Android: загрузка пакета': { client: 'android', release: 'native', progress: halfWay },
  'Android: пакет скачан': { client: 'androidWithPackage', release: 'native' },
  'Android: нет разрешения': { client: 'android', release: 'native', progress: { state: 'permission_required' } },
  'Android: установка': { client: 'android', release: 'native', progress: { state: 'installing' } },
} satisfies Record<string, Situation>;

export type SituationName = keyof typeof situations;

/**
 * A screen that has a way to close calls `close`, which unmounts it and leaves the opening button.
 */
type ShowScreen = (close: () => void) => ReactNode;

/** For the gallery: a screen in each situation whose name fits, opened by a button. */
export function inSituations(names: RegExp, show: ShowScreen): Record<string, ComponentType> {
  // The pattern must not have the `g` flag: `test` would then remember its position between names
  // and could skip some that fit.
  const fitting = Object.entries(situations).filter(([name]) => names.test(name));
  return Object.fromEntries(
    fitting.map(([name, situation]) => [name, () => <State key={name} situation={situation} show={show} />]),
  );
}

function State({ situation, show }: { situation: Situation; show: ShowScreen }) {
  // Null until the button is pressed and again after closing. Each press makes a new updater, so a
  // prompt that was dismissed opens again.
  const [updater, setUpdater] = useState<Updater | null>(null);
  return (
    <>
      <Button onClick={() => setUpdater(standInUpdater(situation).updater)}>Показать</Button>
      {updater && <UpdaterProvider value={updater}>{show(() => setUpdater(null))}</UpdaterProvider>}
    </>
  );
}
