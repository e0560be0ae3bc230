/*
 * Shows the current mini app, or a hub of cards when there is none. Everything turns on `miniApp`
 * in the navigation state: a card sends `openMiniApp`, the way back sends `backFromMiniApp`, and
 * the changed state redraws the area. No component here keeps a choice of its own.
 */
import { ArrowLeft } from 'lucide-react';
import { MINI_APP_IDS, MINI_APPS } from '../../apps/miniApps';
import { usePartyStatus } from '../../media/party/usePartyStatus';
import { GhostButton } from '../../media/ui/GhostButton';
import { Count } from '../../widgets/kit/Count';
import { Icon } from '../../widgets/kit/Icon';
import { OnDemand } from '../../widgets/kit/OnDemand';
import { useFrame, useNavigation } from '../frame';
import css from './AppsArea.module.css';

/** What the pane shows in the section of apps while no room is open. */
export function AppsArea() {
  const { go } = useFrame();
  const miniApp = useNavigation((state) => state.miniApp);

  // The key mounts the area anew when the app changes, so nothing such as a scroll position
  // carries over from one app to the next.
  return (
    <div key={miniApp} className={css.area}>
      {miniApp === 'player' && <PlayerHeader />}
      {miniApp ? (
        <OnDemand screen={MINI_APPS[miniApp].screen}>
          {(View) => <View onBackToChat={() => go({ kind: 'backFromMiniApp' })} />}
        </OnDemand>
      ) : (
        <AppsHub />
      )}
    </div>
  );
}

/**
 * Only the player gets this header. Its button sends the same action as the `onBackToChat` that
 * each app's screen receives.
 */
function PlayerHeader() {
  const { go } = useFrame();
  // Decides the label alone. The action is the same either way, so the label has to match where
  // the frame leads on `backFromMiniApp`.
  const hasReturnRoom = useNavigation((state) => state.returnRoomId !== null);

  return (
    <header className={css.header}>
      <GhostButton data-qel-apps-back="true" onClick={() => go({ kind: 'backFromMiniApp' })}>
        <Icon of={ArrowLeft} size={16} />
        {hasReturnRoom ? 'Назад к чатам' : 'Все приложения'}
      </GhostButton>
      <h2>{MINI_APPS.player.title}</h2>
    </header>
  );
}

function AppsHub() {
  const { go } = useFrame();
  // Only the number is selected, as the hub needs nothing else of the invitations. It appears on
  // the watch party's card.
  const invitations = usePartyStatus(({ invites }) => invites.length);

  return (
    <div className={css.hub} data-qel-apps-hub="true">
      <h2>Приложения</h2>
      <p>Выберите мини-приложение для запуска</p>
      <div className={css.cards}>
        {MINI_APP_IDS.map((app) => (
          <button
            key={app}
            type="button"
            className={css.card}
            data-qel-app-card={app}
            onClick={() => go({ kind: 'openMiniApp', app })}
          >
            <span className={css.picture}>
              <Icon of={MINI_APPS[app].icon} size={36} />
            </span>
            <b>
              {MINI_APPS[app].title}
              {app === 'watch_party' && <Count size="small" value={invitations} />}
            </b>
            <small>{MINI_APPS[app].about.wide}</small>
          </button>
        ))}
      </div>
    </div>
  );
}
