import { registerRunningWork } from '../../core/runningWork';
import { perSession } from '../../core/session/perSession';
import type { Session } from '../../core/session/session';
import { stickersOf } from '../client/stickersOf';
import { processStickerImage } from '../preparation/processStickerImage';
import { createStudio, type Studio } from './studio';

const signIns = perSession((session) => {
  const signIn: { studio?: Studio } = {};
  session.registerAbility({
    onEnd: () => {
      signIn.studio?.editing.end();
      signIn.studio = undefined;
    },
  });
  registerRunningWork(() => (signIn.studio?.hasUnsentWork() ? 'files' : null));
  return signIn;
});

/** The studio of whoever is signed in. What it was given to do outlasts its screen, and ends with the sign-out. */
export function studioOf(session: Session): Studio {
  const signIn = signIns(session);
  signIn.studio ??= createStudio(stickersOf(session), processStickerImage);
  return signIn.studio;
}
