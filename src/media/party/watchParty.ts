import { voice } from '../../calls/session/voice';
import { steadyNow } from '../../core/native/clock';
import { nativeSetWatchPartyActive } from '../../core/native/shellWindow';
import { registerRunningWork } from '../../core/runningWork';
import { browserSession } from '../../core/session/assembly/browserSession';
import { sendXhrOnce } from '../../core/transfer/send';
import { CALL_MEDIA_ID } from '../../widgets/messages/voice/mediaEvents';
import { MediaPlayerEngine } from '../engine/MediaPlayerEngine';
import { takeTurns } from '../engine/takeTurns';
import { browserMediaAccess } from '../links/browserMediaAccess';
import { createYouTubeDriver } from '../youtube/createYouTubeDriver';
import { createPartyClient } from './createPartyClient';

/** For the picture and for what only this device hears or sees. Shared playback goes through `watchParty`. */
export const partyEngine = new MediaPlayerEngine(browserMediaAccess);

/** The page's one party. It outlives screens and layouts, and is emptied with the session. */
export const watchParty = createPartyClient(browserSession, {
  engine: partyEngine,
  access: browserMediaAccess,
  voice,
  createYouTubeDriver,
  send: sendXhrOnce,
  reportToShell: nativeSetWatchPartyActive,
  now: steadyNow,
});

registerRunningWork(() => {
  const { chatText, linkText, upload } = watchParty.store.getState();
  if (upload) return 'files';
  return chatText.trim() || linkText.trim() ? 'unsent' : null;
});

// People talk while they watch: what a call does to the party is the layout's choice.
takeTurns('party', partyEngine, (id) => id !== CALL_MEDIA_ID && watchParty.pauseHere());
