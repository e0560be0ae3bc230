import { inSituations } from '../../settings/updates/screens/testing/situations';
import { showStates } from '../../widgets/gallery/states';
import { SessionProvider } from '../../widgets/session/SessionProvider';
import { standInSession } from '../../widgets/testing/standInSession';
import { UpdateSettings } from './UpdateSettings';

const session = standInSession();

export default showStates(
  'Обновление: на компьютере',
  inSituations(/^(?!Android)/, (close) => (
    <SessionProvider session={session}>
      <UpdateSettings onOpenDevActivation={close} />
    </SessionProvider>
  )),
);
