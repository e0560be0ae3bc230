/*
 * Draws the update row and the update sheet together for the situations whose names start with
 * "Браузер" or "Android", with one `close` behind every handler.
 */
import { inSituations } from '../../settings/updates/screens/testing/situations';
import { showStates } from '../../widgets/gallery/states';
import { AppUpdateRow } from './AppUpdateRow';
import { AppUpdateSheet } from './AppUpdateSheet';

export default showStates(
  'Обновление: на телефоне',
  inSituations(/^Браузер|^Android/, (close) => (
    <>
      <AppUpdateRow isDev onClick={close} />
      <AppUpdateSheet onVersionTap={close} onClose={close} />
    </>
  )),
);
