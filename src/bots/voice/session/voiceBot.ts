import { audioPreferences } from '../../../calls/audioPreferences';
import { callStore } from '../../../calls/session/callState';
import { browserSession } from '../../../core/session/assembly/browserSession';
import { chosenDevices } from '../../../devices/chosenDevices';
import { VoiceBotListener } from '../listener/VoiceBotListener';
import { VoiceBotAudioPlayer } from '../speech/speechPlayer';
import { VoiceBotSession } from './VoiceBotSession';

/** The page's one bot session. Like the call, it outlives screens and layouts. Import it on demand only. */
export const voiceBot = new VoiceBotSession(browserSession, {
  call: callStore,
  devices: chosenDevices,
  preferences: audioPreferences,
  player: new VoiceBotAudioPlayer(browserSession.environment.server),
  listener: new VoiceBotListener(),
});
