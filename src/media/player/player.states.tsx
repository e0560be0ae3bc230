import { showStates } from '../../widgets/gallery/states';
import { SessionProvider } from '../../widgets/session/SessionProvider';
import { standInSession } from '../../widgets/testing/standInSession';
import DevMediaPlayerLab from './DevMediaPlayerLab';

const session = standInSession();

// One state is enough: the page has one player, and its demo tracks and local files play without a server.
export default showStates('Плеер', {
  Плеер: () => (
    <SessionProvider session={session}>
      <div style={{ display: 'grid', height: 760 }}>
        <DevMediaPlayerLab compact={innerWidth < 768} />
      </div>
    </SessionProvider>
  ),
});
