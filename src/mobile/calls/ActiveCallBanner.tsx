/*
 * Shows the running call as a bar with its name, its state and the quick controls. What it
 * displays is read through useVoice and the buttons act on voice directly, so a press changes the
 * bar by way of the call's state. Opening the full screen is left to the caller.
 */
import { HeadphoneOff, Headphones, Mic, MicOff, PhoneOff } from 'lucide-react';
import { isOnAir, type VoiceEngineState } from '../../calls/session/callState';
import { useCallRoom, useVoice } from '../../calls/session/useVoice';
import { voice } from '../../calls/session/voice';
import { haptic } from '../../core/native/haptic';
import { IconButton } from '../../widgets/kit/IconButton';
import css from './ActiveCallBanner.module.css';

/** The running call under every other screen. */
export function ActiveCallBanner({ onOpen }: { onOpen: () => void }) {
  const name = useCallRoom()?.displayName;
  const status = useVoice(describeCall);
  const muted = useVoice((state) => state.muted);
  const deafened = useVoice((state) => state.deafened);

  const open = () => {
    haptic();
    onOpen();
  };
  const toggleMute = () => {
    haptic();
    voice.toggleMute();
  };
  const toggleDeafen = () => {
    haptic();
    voice.toggleDeafen();
  };
  // Nothing is closed here: Messenger renders the bar just while a call is on, so it goes when the
  // call does. The longer haptic sets this press apart from the others.
  const leave = () => {
    haptic(30);
    voice.leave();
  };

  return (
    <div className={css.dock} data-qel-mobile-call-dock="true">
      <section className={css.bar} aria-label="Звонок">
        <button type="button" className={css.room} onClick={open}>
          <b className="qel-one-line">{name || 'Голосовой звонок'}</b>
          <span className="qel-one-line">{status}</span>
        </button>
        <IconButton
          icon={muted ? MicOff : Mic}
          label={muted ? 'Включить микрофон' : 'Выключить микрофон'}
          className={muted ? css.off : undefined}
          onClick={toggleMute}
        />
        <IconButton
          icon={deafened ? HeadphoneOff : Headphones}
          label={deafened ? 'Включить звук' : 'Выключить звук'}
          className={deafened ? css.off : undefined}
          onClick={toggleDeafen}
        />
        <IconButton icon={PhoneOff} label="Завершить звонок" className={css.off} onClick={leave} />
      </section>
    </div>
  );
}

function describeCall(call: VoiceEngineState): string {
  // Until the call is on air, the connection matters more than the switches, so they are not
  // mentioned.
  if (!isOnAir(call)) return 'Подключение...';
  const { deafened, muted, screenOn } = call;
  const screen = 'Экран транслируется';
  // Deafened comes before muted: with both on, the text speaks of the sound alone.
  const silence = (deafened && 'Звук выключен') || (muted && 'Микрофон выключен');
  // Muted while sharing gives 'Микрофон выключен • Экран транслируется'; sharing alone gives the
  // second half.
  if (silence) return screenOn ? `${silence} • ${screen}` : silence;
  return screenOn ? screen : 'В эфире';
}
