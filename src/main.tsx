import '@fontsource-variable/inter/wght.css';
import './widgets/look/scale.css';
import './widgets/look/ground.css';
import './settings/themes/themes.css';
import { StrictMode } from 'react';
import { createRoot } from 'react-dom/client';
import { readLayoutFacts } from './core/native/layoutFacts';
import { browserStorage } from './core/native/storage';
import { browserSession } from './core/session/browserSession';
import { installServerUrlFetchInterceptor } from './core/session/browserSurroundings';
import { chooseLayout } from './core/session/layoutChoice';
import { loadLayout, loadSignedIn, policies } from './layouts';
import { RootApp } from './RootApp';
import { showSavedTheme } from './settings/themes/themeStore';
import { NotLoaded } from './widgets/kit/NotLoaded';

installServerUrlFetchInterceptor();

// Nothing is drawn before all of it can be: no other theme and no empty screen flashes up.
const layout = chooseLayout(readLayoutFacts(false));
const wasSignedIn = browserStorage.getItem('qel_user') !== null;
const [first] = await Promise.all([loadLayout(layout), showSavedTheme(), wasSignedIn && loadSignedIn()]).catch(
  () => [],
);

if (first) {
  browserSession.setPolicy(policies[layout]);
  void browserSession.start();
}

const place = document.getElementById('root');
if (place) createRoot(place).render(<StrictMode>{first ? <RootApp first={first} /> : <NotLoaded />}</StrictMode>);
