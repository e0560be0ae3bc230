/*
 * Boots the page: it installs the hooks that hold for the whole visit, then picks a layout, loads
 * the saved theme and, for a stored user, that layout's signed-in part, and draws once into the
 * root element. The session gets the layout's policy before it starts. If a load fails, the
 * session is not started and NotLoaded is drawn instead.
 */
import '@fontsource-variable/inter/wght.css';
import './widgets/look/scale.css';
import './widgets/look/ground.css';
import './settings/themes/themes.css';
import { StrictMode } from 'react';
import { createRoot } from 'react-dom/client';
import { chooseLayout } from './core/layoutChoice';
import { readLayoutFacts } from './core/native/layoutFacts';
import { browserStorage } from './core/native/storage';
import { askBeforeClosing } from './core/runningWork';
import { storedUser } from './core/session/account/storedUser';
import { browserSession } from './core/session/assembly/browserSession';
import { installServerUrlFetchInterceptor, setErrorSink } from './core/session/browserEnvironment';
import { layouts, loadSignedIn } from './layouts';
import { RootApp } from './RootApp';
import { showSavedTheme } from './settings/themes/themeStore';
import { NotLoaded } from './widgets/kit/NotLoaded';
import { refuseStrayDrops } from './widgets/kit/strayDrops';
import { clearNoticeOnUserChange, shareDismissals, showLateFailure } from './widgets/notices/notices';

installServerUrlFetchInterceptor();
setErrorSink(showLateFailure);
clearNoticeOnUserChange(browserSession.store);
shareDismissals(browserSession.environment.pages);
refuseStrayDrops();
askBeforeClosing();

/** Nothing is drawn before all of it can be: no other theme and no empty screen flashes up. */
async function open(): Promise<void> {
  const layout = chooseLayout(readLayoutFacts(false));
  const wasSignedIn = storedUser(browserStorage).load() !== null;
  // Without a stored user the second entry is plain false, which Promise.all takes as settled, so
  // only the theme is awaited. Both outcomes become a boolean: a rejection must not leave open(),
  // or nothing would be drawn.
  const isLoaded = await Promise.all([showSavedTheme(), wasSignedIn && loadSignedIn(layout)]).then(
    () => true,
    () => false,
  );
  if (isLoaded) {
    browserSession.setPolicy(layouts[layout].policy);
    void browserSession.start();
  }
  const place = document.getElementById('root');
  if (place) createRoot(place).render(<StrictMode>{isLoaded ? <RootApp first={layout} /> : <NotLoaded />}</StrictMode>);
}

// Not awaited here: what loads later needs this file, and would wait for it for ever.
void open();
