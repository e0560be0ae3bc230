/*
 * Shows either the list of mini apps or the one that is open, as appsView in the navigation state
 * says. Opening and going back are actions sent to the frame, so nothing is remembered here.
 */
import { ArrowLeft } from 'lucide-react';
import { AppRows } from '../../apps/AppRows';
import { MINI_APPS, type MiniAppId } from '../../apps/miniApps';
import { haptic } from '../../core/native/haptic';
import { usePartyStatus } from '../../media/party/usePartyStatus';
import { IconButton } from '../../widgets/kit/IconButton';
import { OnDemand } from '../../widgets/kit/OnDemand';
import { useFrame, useNavigation } from '../frame';
import { Screen } from '../Screen';
import css from './AppsTab.module.css';

export function AppsTab() {
  const appsView = useNavigation((state) => state.appsView);
  // The key remounts the screen when one app directly replaces another.
  return appsView ? <MiniAppScreen key={appsView} app={appsView} /> : <AppsHub />;
}

function AppsHub() {
  const { go } = useFrame();
  const open = (app: MiniAppId) => {
    haptic();
    go({ kind: 'openMiniApp', app });
  };

  return (
    <Screen title="Приложения">
      <div className={css.hub} data-qel-apps-hub="true">
        <AppRows compact onOpen={open} />
      </div>
    </Screen>
  );
}

function MiniAppScreen({ app }: { app: MiniAppId }) {
  const { go } = useFrame();
  const { title, screen } = MINI_APPS[app];
  const backFromMiniApp = () => go({ kind: 'backFromMiniApp' });
  // A running party takes the whole screen, but just inside its own app: with any other app open
  // this stays false.
  const fillsScreen = usePartyStatus(({ summary }) => app === 'watch_party' && summary !== null);
  const view = <OnDemand screen={screen}>{(View) => <View compact onBackToChat={backFromMiniApp} />}</OnDemand>;

  // Here the header with its back arrow is gone, and onBackToChat is the way back that the view is
  // given. The two layouts have different parents, so the view is mounted anew when a party starts
  // or ends.
  if (fillsScreen) return <main className={css.whole}>{view}</main>;
  return (
    <Screen
      title={
        <div className={css.title}>
          <IconButton
            icon={ArrowLeft}
            label="Назад"
            data-qel-apps-back="true"
            data-qel-back-to-chat="true"
            onClick={backFromMiniApp}
          />
          <h1>{title}</h1>
        </div>
      }
    >
      {view}
    </Screen>
  );
}
