import { MINI_APP_IDS, MINI_APPS } from '../../apps/miniApps';
import { Icon } from '../../widgets/kit/Icon';
import { OnDemand } from '../../widgets/kit/OnDemand';
import { useFrame, useNavigation } from '../frame';
import css from './AppsArea.module.css';

/** What the pane shows in the section of apps while no room is open. */
export function AppsArea() {
  const { go } = useFrame();
  const miniApp = useNavigation((state) => state.miniApp);
  const View = miniApp && MINI_APPS[miniApp].View;

  return (
    <div key={miniApp} className={css.area}>
      {View ? (
        <OnDemand>
          <View onBackToChat={() => go({ kind: 'backFromMiniApp' })} />
        </OnDemand>
      ) : (
        <AppsHub />
      )}
    </div>
  );
}

function AppsHub() {
  const { go } = useFrame();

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
            <b>{MINI_APPS[app].title}</b>
            <small>{MINI_APPS[app].about.wide}</small>
          </button>
        ))}
      </div>
    </div>
  );
}
