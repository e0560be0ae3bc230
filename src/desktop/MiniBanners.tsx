/*
 * Derives from the navigation which mini app is in view and leaves out that app's banner, since
 * its own screen is there already. The watch party's screen gets the same answer.
 */
import type { ReactNode } from 'react';
import { usePartyScreen } from '../media/party/stage/partyScreen';
import { WatchPartyMiniBanner } from '../media/party/stage/WatchPartyMiniBanner';
import { PlayerMiniBanner } from '../media/player/PlayerMiniBanner';
import { useIsWide } from './Columns';
import { useFrame, useNavigation } from './frame';
import css from './MiniBanners.module.css';

/** Puts what plays out of sight above the columns, which are its children. */
export function MiniBanners({ children }: { children: ReactNode }) {
  const { go } = useFrame();
  const isWide = useIsWide();
  // Null when no app can be seen: an open room takes its place, and in a narrow window so does the
  // sidebar. With `miniApp` at `player` and `paneOpen` false, a narrow window gives null and the
  // player's banner stays.
  const appInForeground = useNavigation(({ section, openRoomId, paneOpen, miniApp }) =>
    section === 'apps' && !openRoomId && (isWide || paneOpen) ? miniApp : null,
  );
  const openParty = () => go({ kind: 'openMiniApp', app: 'watch_party' });

  usePartyScreen(appInForeground === 'watch_party', openParty);

  return (
    <div className={css.shell}>
      <div className={css.banners}>
        {appInForeground !== 'watch_party' && <WatchPartyMiniBanner onOpen={openParty} />}
        {appInForeground !== 'player' && <PlayerMiniBanner onOpen={() => go({ kind: 'openMiniApp', app: 'player' })} />}
      </div>
      {children}
    </div>
  );
}
